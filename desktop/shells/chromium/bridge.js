// Runs in the window before the page's own scripts, as a file of its own: it must not depend on how the host was compiled.
;(() => {
  const { __toHost: toHost, __hostOptions: options } = window
  if (window !== top || location.origin !== options?.origin) return
  const listeners = new Set()
  window.host = Object.freeze({
    platform: options.platform,
    send: (name, args) => void toHost(name, args),
    listen: (listener) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  })
  window.__fromHost = (name, args) => {
    for (const listener of [...listeners]) listener(name, args)
  }

  // A page that is left for another one of ours, or loaded anew, isn't closed.
  let isMoving = false
  navigation.addEventListener('navigate', (event) => {
    if (event.destination.sameDocument || event.downloadRequest !== null) return
    if (new URL(event.destination.url).origin === options.origin) {
      isMoving = true
      return
    }
    // Everything else opens outside of the program.
    event.preventDefault()
    toHost('open address', { url: event.destination.url })
  })
  addEventListener('beforeunload', (event) => {
    if (!isMoving) event.preventDefault()
  })
  addEventListener('focus', () => toHost('shell:focus'))
  addEventListener('blur', () => toHost('shell:blur'))
  addEventListener('resize', () => toHost('shell:resize'))
})()
