import { renderToStaticMarkup } from 'react-dom/server'
import { getI18n, getLanguage, loadTexts } from '../../app/texts'
import LoginPage from '../account/login/LoginPage'
import { KitProvider } from '../kit/KitProvider'

await loadTexts()

/** The login as plain HTML. The build writes it into the page, so that a number can be typed before the program is there. */
export const earlyLogin = renderToStaticMarkup(
  <KitProvider language={getLanguage()} messages={getI18n().messages}>
    <LoginPage />
  </KitProvider>,
)
