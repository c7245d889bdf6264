// Runs before any bundle; the braces keep its names to itself.
{
  const stored = (key) => {
    try {
      return localStorage.getItem(key)
    } catch {
      return null // refused by the browser's settings
    }
  }

  // A dark screen starts dark and a still one still. Drawer and settings store the entries.
  if (stored('night-mode') === 'true') document.documentElement.dataset.night = ''
  if (stored('animations_enabled') === 'false') document.documentElement.dataset.still = ''

  // The first script is fetched again by itself: until it runs nothing else can tell anybody.
  const again = ({ target }) => {
    if (target.type !== 'module') return
    if (navigator.onLine) setTimeout(() => location.reload(), 3000)
    else addEventListener('online', () => location.reload())
  }
  addEventListener('error', again, true)

  // Stands in for the analytics of a page that has none, so that one can see what would be reported.
  window.gtag ??= (...event) => console.log('analytics push', ...event)

  // What the start will ask for: the texts of the person's language, and the program behind the login. The build names the files.
  const { texts = '{}', main = '' } = document.currentScript.dataset
  const files = JSON.parse(texts)
  for (const file of [files[stored('prefs_language')] ?? files.fa, ...(stored('prefs_auth_yes') === 'true' ? main.split(' ') : [])])
    if (file) document.head.append(Object.assign(document.createElement('link'), { rel: 'modulepreload', crossOrigin: '', href: file }))
}
