import arabic from './ar-IQ.json' with { type: 'json' }
import english from './en-US.json' with { type: 'json' }
import farsi from './fa-IR.json' with { type: 'json' }
import turkish from './tr-TR.json' with { type: 'json' }
import type { WhitebrandValues } from './types'

export type { AppLanguage, BrandTexts, TextTree, WhitebrandValues } from './types'

// The development brand speaks to the gateway that `npm start` runs; its address and key come in with the build.
const settings: Record<string, string | undefined> = import.meta.env ?? {}
const gateway = settings.VITE_GATEWAY ?? 'http://127.0.0.1:4480'
const listed = (text = '') => text.split(',').filter(Boolean)

export const brand: WhitebrandValues = {
  appId: 3,
  homepage: '',
  helpUrl: '',
  joinEndpoint: `${gateway}/join`,
  color: '#4f8ef5',
  gateways: listed(settings.VITE_GATEWAYS ?? gateway),
  i18n: { english, farsi, arabic, turkish },
  isWhitebrand: false,
  trustedKeys: listed(settings.VITE_TRUSTED_KEYS),
  botUserName: 'tavbot',
  notAllowedSubsystemsInPlus: [18],
  hasPlus: true,
  hasWallet: true,
  authenticationMethod: 1,
  defaultTab: 'home',
  hasReferralCode: false,
  enabledLanguages: ['fa', 'en', 'ar', 'tr'],
  defaultLanguage: 'fa',
  features: { disabledSubsystems: [], disabledTabs: [], disabledDrawerItems: ['HELP'] },
  assets: { logo: { useTypography: false } },
  changesEndpoint: (version, platform) => `${gateway}/openapi/changes/v1/${platform}/1/${version}/update`,
  consoleEndpoint: gateway,
  consoleBotId: 1796970588,
  projectNumber: '0',
  maps: { tiles: '', key: '' },
}
