/*
 * Combines the four language files and a set of fixed choices with the gateways and keys from the
 * build settings into one object of brand values. The exported brand is built once, when this
 * module is first loaded; calling brandWith with other settings gives a separate object.
 */
import arabic from './ar-IQ.json' with { type: 'json' }
import english from './en-US.json' with { type: 'json' }
import farsi from './fa-IR.json' with { type: 'json' }
import turkish from './tr-TR.json' with { type: 'json' }
import type { WhitebrandValues } from './types'

export type { AppLanguage, BrandTexts, TextTree, WhitebrandValues } from './types'

/** People put blanks behind commas, and slashes at the end of addresses. */
const listed = (text = '') => text.split(',').flatMap((entry) => entry.trim().replace(/\/+$/, '') || [])

/** Where the service is, and its keys, come in with the settings of the build. */
export function brandWith(settings: Record<string, string | undefined>): WhitebrandValues {
  const gateways = listed(settings.VITE_GATEWAYS)
  // The first gateway is also the base of the join, changes and console addresses, so the order of
  // the list matters. Without gateways it is an empty text, and joinEndpoint is then just "/join".
  const [service = ''] = gateways
  return {
    appId: 3,
    homepage: '',
    helpUrl: '',
    joinEndpoint: `${service}/join`,
    color: '#4f8ef5',
    gateways,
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
    changesEndpoint: (version, platform) => `${service}/openapi/changes/v1/${platform}/1/${version}/update`,
    consoleEndpoint: service,
    consoleBotId: 1796970588,
    projectNumber: '0',
    maps: { tiles: '', key: '' },
  }
}

/**
 * Where nothing fills import.meta.env, as in plain Node, the empty object leaves both lists empty.
 */
export const brand = brandWith(import.meta.env ?? {})
