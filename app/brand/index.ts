import { brand, type WhitebrandValues } from '../../buildAssets'

export type { AppLanguage, WhitebrandValues } from '../../buildAssets'

/** Version of the interface, as the engine, the update check and crash reports name it. */
export const APP_VERSION = '12.11.61.0'

export const getWhitebrandValues = (): WhitebrandValues => brand

/** Value of the header "white-brand-id" of requests to the service's console. */
export const whiteBrandId = (appId = brand.appId): number => appId - 3 || 1

/** The address scheme by which the system opens the desktop program of that name. */
export const urlScheme = (name = brand.i18n.english.appName): string => name.toLowerCase().replace(/[^a-z\d]/g, '')

/** File name of the side bar's logo among the brand's pictures. */
export function logoPicture(isNight: boolean, useTypography = brand.assets.logo.useTypography): string {
  if (useTypography) return isNight ? 'dark_brand_typography.png' : 'brand_typography.png'
  return isNight ? 'logo_dark.png' : 'logo.png'
}
