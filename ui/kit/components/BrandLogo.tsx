import { getWhitebrandValues, logoPicture } from '../../../app/brand'
import { getI18n } from '../../../app/texts'
import { cx } from './cx'

const PICTURES = './pictures/'

/** The brand's logo in the colours of the screen. A brand without the picture asked for shows its plain one. */
export function BrandLogo({ isNight, className }: { isNight: boolean; className?: string }) {
  return (
    <img
      src={PICTURES + logoPicture(isNight, getWhitebrandValues().assets.logo.useTypography)}
      alt={getI18n().appName}
      draggable={false}
      onError={({ currentTarget: image }) => {
        if (!image.src.endsWith('/logo.png')) image.src = `${PICTURES}logo.png`
      }}
      className={cx('h-9 w-auto', className)}
    />
  )
}

/** The larger picture of start and login. */
export const SplashLogo = ({ isNight, className }: { isNight: boolean; className?: string }) => (
  <img
    src={`${PICTURES}${isNight ? 'intro-dark' : 'intro'}.png`}
    alt={getI18n().appName}
    draggable={false}
    // The largest thing on the first page that anybody sees.
    fetchPriority="high"
    className={cx('h-48 w-auto', className)}
  />
)
