import { formatText } from '../../app/texts'

/** The page's own splash, carried on until there is something to show. After half a minute it offers to try again. */
export const Splash = () => (
  <div className="splash-screen" style={{ zIndex: 0 }}>
    <img src="./pictures/icon.svg" alt="" />
    <p className="splash-late">
      {formatText('start.failedHint')} <a href="./">{formatText('start.retry')}</a>
    </p>
  </div>
)
