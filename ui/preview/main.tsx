/*
 * Starts the preview in the language the address asks for, or 'fa' if that is not a known one, and
 * renders after its texts have loaded.
 */
import '../kit/theme/index.css'
import { createRoot } from 'react-dom/client'
import { getI18n, isLanguage, LANGUAGE_KEY, loadTexts } from '../../app/texts'
import { Preview } from './Preview'

const wanted = new URLSearchParams(location.search).get('language')
const language = isLanguage(wanted) ? wanted : 'fa'
// Digits and dates outside of components read the stored language.
localStorage.setItem(LANGUAGE_KEY, language)
void loadTexts(language).then(() =>
  createRoot(document.getElementById('preview')!).render(<Preview language={language} messages={getI18n().messages} />),
)
