export type AppLanguage = 'fa' | 'en' | 'ar' | 'tr'

/** A tree whose leaves are texts; the keys on the way to a leaf, joined by dots, are its message id. */
export interface TextTree {
  [key: string]: string | TextTree
}

export interface BrandTexts {
  /** Also the window's title. */
  appName: string
  messages: TextTree
}

/** Everything that differs between brands. One build serves one brand. */
export interface WhitebrandValues {
  appId: number
  homepage: string
  helpUrl: string
  /** Beginning of the links by which people join a group; ends in "/join". */
  joinEndpoint: string
  color: string
  gateways: readonly string[]
  i18n: { english: BrandTexts; farsi: BrandTexts; arabic: BrandTexts; turkish: BrandTexts }
  /** False for the product's own brand. */
  isWhitebrand: boolean
  /** The servers' public keys in hexadecimal. */
  trustedKeys: readonly string[]
  botUserName: string
  /** Numbers of the group types that the create button doesn't offer. */
  notAllowedSubsystemsInPlus: readonly number[]
  hasPlus: boolean
  hasWallet: boolean
  /** How strictly the wallet checks identities: 0 not at all, 1 or 2. */
  authenticationMethod: 0 | 1 | 2
  defaultTab: 'home' | 'mailbox' | 'showcase' | 'signal' | 'workspace' | 'developer'
  hasReferralCode: boolean
  /** In the order shown. */
  enabledLanguages: readonly AppLanguage[]
  defaultLanguage: AppLanguage
  features: {
    /** Group types, in lower case, that are never offered. */
    disabledSubsystems: readonly string[]
    disabledTabs: readonly string[]
    disabledDrawerItems: readonly ('ASSISTANT' | 'HELP' | 'PRIVACY' | 'NIGHT_MODE' | 'ABOUT' | 'REGULATION')[]
  }
  assets: { logo: { useTypography: boolean } }
  /** Address of the update manifest. */
  changesEndpoint(version: string, platform: string): string
  /** Base address of the service's console. */
  consoleEndpoint: string
  consoleBotId: number | null
  projectNumber: string
  /** Address and key of the outside map service, and its tiles; empty texts leave the maps out. */
  maps: { tiles: string; key: string }
}
