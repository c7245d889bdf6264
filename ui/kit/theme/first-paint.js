// Runs before any bundle; the braces keep its names to itself. The built page names it twice: a bad line may lose it once.
if (!('begun' in document.documentElement.dataset)) {
  document.documentElement.dataset.begun = ''

  // Safari before 17.4 lacks them; phones that get nothing newer are still in use.
  URL.canParse ??= (...address) => {
    try {
      return Boolean(new URL(...address))
    } catch {
      return false
    }
  }
  AbortSignal.any ??= (signals) => {
    const any = new AbortController()
    for (const signal of signals)
      if (signal.aborted) any.abort(signal.reason)
      else signal.addEventListener('abort', () => any.abort(signal.reason), { once: true, signal: any.signal })
    return any.signal
  }

  const stored = (key, storage = 'localStorage') => {
    try {
      return window[storage].getItem(key)
    } catch {
      return null // refused by the browser's settings
    }
  }

  // A dark screen starts dark and a still one still. Drawer and settings store the entries.
  if (stored('night-mode') === 'true') document.documentElement.dataset.night = ''
  if (stored('animations_enabled') === 'false') document.documentElement.dataset.still = ''

  // A window that gave way to this one comes back where no other is, and the program may come seconds later (`returnWhenAlone`).
  if (location.hash !== '#/deactivated') navigator.locks?.request('page', { mode: 'shared' }, () => new Promise(() => {})).catch(() => {})

  // The page loads itself anew at most once a minute: where that doesn't help it would go on without end. False where it may not.
  window.loadAnew = () => {
    if (Math.abs(Date.now() - stored('loaded-anew', 'sessionStorage')) < 60_000) return false
    try {
      sessionStorage.setItem('loaded-anew', Date.now())
    } catch {
      if (performance.now() < 60_000) return false // nothing tells when it was loaded last
    }
    location.reload()
    return true
  }

  // Until the program runs nothing else can tell anybody that it couldn't be fetched. The page is loaded anew once all that it begins with
  // can be had, or the server has another version: a new one may just be being copied there.
  const fetchNow = (address) => fetch(address, { cache: 'no-cache' })
  const isHelp = async () => {
    const page = await (await fetchNow('./')).text()
    const parts = [...document.querySelectorAll('link[rel=modulepreload]')].map(({ href }) => fetchNow(href))
    const isWhole = (await Promise.all(parts)).every(({ ok }) => ok)
    return page.includes('data-program=') && (isWhole || !page.includes(program))
  }
  const lookAgain = async () => {
    const isBetter = await isHelp().catch(() => false)
    if (!isBetter || !window.loadAnew()) setTimeout(lookAgain, 3000)
  }
  const onLost = ({ target }) => {
    if (target.type !== 'module') return
    removeEventListener('error', onLost, true)
    setTimeout(lookAgain, 3000)
  }
  addEventListener('error', onLost, true)

  // A version that can't start has to be left by the same page: on a phone's home screen it has no button for that. The first worker that
  // the browser ever gets brings nothing new.
  const { serviceWorker } = navigator
  if (serviceWorker) {
    const isDrawn = () => document.getElementById('tavrune-web-app')?.hasChildNodes()
    let isFirst = !serviceWorker.controller
    serviceWorker.addEventListener('controllerchange', () => {
      if (!isFirst) setTimeout(() => isDrawn() || location.reload(), 5000)
      isFirst = false
    })
    const look = async () => isDrawn() || (await serviceWorker.getRegistration())?.update().catch(() => {})
    setInterval(look, 60_000)
  }

  // A notification may be pressed before the program runs. Browsers keep that until the page is read, and no longer.
  serviceWorker?.addEventListener('message', ({ data }) => {
    if (typeof data?.opened === 'string') location.hash = data.opened
  })

  // Stands in for the analytics of a page that has none, so that one can see what would be reported.
  window.gtag ??= (...event) => console.log('analytics push', ...event)

  // What the start will ask for: the texts of the person's language, and the program behind the login. The build names the files.
  const { texts = '{}', main = '', language, program } = document.currentScript.dataset
  const files = JSON.parse(texts)
  const isLoggedIn = stored('prefs_auth_yes') === 'true'
  for (const file of [files[stored('prefs_language')] ?? files[language], ...(isLoggedIn ? main.split(' ') : [])])
    if (file) document.head.append(Object.assign(document.createElement('link'), { rel: 'modulepreload', crossOrigin: '', href: file }))

  // The login also stands in the page as plain HTML, in the brand's language and by day. Where the program would draw just that, it shows
  // first; the program then goes on with what was typed and pressed.
  const isPlainLogin =
    !isLoggedIn &&
    (stored('prefs_language') ?? language) === language &&
    stored('night-mode') !== 'true' &&
    stored('is-logged-in', 'sessionStorage') === null &&
    stored('prefs_auth_forgotten') === null &&
    /^(#\/auth)?$/.test(location.hash) &&
    window.top === window
  const showLogin = (template) => {
    template.replaceWith(template.content)
    const login = document.getElementById('early-login')
    login.querySelector('input').focus()
    login.addEventListener('click', (event) => {
      const pressed = [...login.querySelectorAll('button')].indexOf(event.target.closest('button'))
      if (pressed >= 0) event.preventDefault()
      login.dataset.pressed = pressed
    })
    // What is typed after pressing a button is meant for the list that it opens.
    addEventListener('keydown', ({ key, target }) => {
      if (login.dataset.pressed >= 0 && !target.matches('input')) login.dataset.keys = `${login.dataset.keys ?? ''}${key}\n`
    })
  }
  const run = () => document.head.append(Object.assign(document.createElement('script'), { type: 'module', crossOrigin: '', src: program }))
  // The built page gets its program here; served from its sources it has a script of its own.
  const atEnd = () => {
    // It is whole once what follows it is there.
    const template = document.querySelector('template:has(+ *)')
    if (!template) return
    observer.disconnect()
    for (const late of document.querySelectorAll('.splash-late')) late.hidden = late.lang !== (stored('prefs_language') ?? language)
    if (!isPlainLogin) return run()
    showLogin(template)
    // Nothing is drawn while the program begins; a frame has reached the screen when the next one is due.
    if (document.hidden) run()
    else requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(run)))
  }
  const observer = new MutationObserver(atEnd)
  if (program) {
    observer.observe(document, { childList: true, subtree: true })
    atEnd() // the second time the page is whole already
  }
}
