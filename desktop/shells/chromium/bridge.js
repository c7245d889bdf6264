// Runs in the window before the page's own scripts, as a file of its own: it must not depend on how the host was compiled.
;(() => {
  const { __toHost: toHost, __hostOptions: options } = window
  if (window !== top || location.origin !== options?.origin) return
  const listeners = new Set()
  // Until the host has asked the browser where they lie.
  const ownFiles = new Map()
  window.__ownFile = (id) => {
    const file = ownFiles.get(id)
    ownFiles.delete(id)
    return file
  }
  window.host = Object.freeze({
    platform: options.platform,
    send: (name, args) => void toHost(name, args),
    keepOwn: (file, id) => {
      ownFiles.set(id, file)
      toHost('shell:own', id)
    },
    listen: (listener) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  })
  window.__fromHost = (name, args) => {
    for (const listener of [...listeners]) listener(name, args)
  }

  toHost('shell:load')

  // Everything that isn't ours opens outside of the program, and so does what asks for a window of its own.
  const openOutside = (address) => toHost('open address', { url: new URL(address, location.href).href })
  const onClick = (event) => {
    const link = event.defaultPrevented ? null : event.target.closest?.('a[href]')
    if (!link || link.download || (link.origin === location.origin && !link.target && event.type === 'click')) return
    event.preventDefault()
    openOutside(link.href)
  }
  addEventListener('click', onClick)
  addEventListener('auxclick', onClick)
  window.open = (address) => {
    if (address) openOutside(address)
    return null
  }

  // A page that is loaded anew isn't closed.
  let isMoving = false
  navigation.addEventListener('navigate', (event) => {
    if (event.destination.sameDocument || event.downloadRequest !== null) return
    if (new URL(event.destination.url).origin === location.origin) isMoving = true
    else {
      event.preventDefault()
      openOutside(event.destination.url)
    }
  })
  // The browser's own keys for it come without such an event.
  addEventListener('keydown', (event) => {
    if (event.code !== 'F5' && !((event.ctrlKey || event.metaKey) && event.code === 'KeyR')) return
    event.preventDefault()
    location.reload()
  })
  addEventListener('beforeunload', (event) => {
    if (!isMoving) event.preventDefault()
  })
  addEventListener('focus', () => toHost('shell:focus'))
  addEventListener('blur', () => toHost('shell:blur'))
  addEventListener('resize', () => toHost('shell:resize'))
})()
