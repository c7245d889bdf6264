#!/usr/bin/env node
// The tests drive other browsers than Chromium by WebDriver BiDi. WebKit understands only the older WebDriver: this program stands
// between them, as if it were a browser, and translates what the tests need.
import { spawn } from 'node:child_process'
import { connect, createServer } from 'node:net'
import { WebSocketServer } from 'ws'

/** How often is looked whether the page has another address or document, or there is another window. */
const LOOK_MS = 50

/**
 * The screens and drivers that were started. They are processes of their own and could outlive
 * this one, so `end` needs them to take them along.
 */
const children = []
function start(program, args, options) {
  const child = spawn(program, args, options)
  children.push(child)
  return child
}
/**
 * Runs on a signal, on `browser.close` and when the connection closes: this program serves one
 * client and ends with it.
 */
function end() {
  for (const child of children) child.kill()
  process.exit()
}
process.on('SIGTERM', end)
process.on('SIGINT', end)

/** A screen of its own: without somebody who manages windows the keyboard belongs to the one in the middle. */
async function startScreen({ width, height }) {
  // A square, 40 px larger than the longer side: 1280 x 800 gives `1320x1320x24`. That leaves room
  // for the bars that `resize` adds, and for the same viewport turned on its side. A later change
  // of the viewport doesn't make a new screen.
  const size = `${Math.max(width, height) + 40}x${Math.max(width, height) + 40}x24`
  const screen = start('Xvfb', ['-displayfd', '1', '-screen', '0', size, '-nolisten', 'tcp'], { stdio: ['ignore', 'pipe', 'ignore'] })
  // With `-displayfd 1` the server picks a free number itself and writes it to its output when it
  // is ready. "7" and a newline become `:7`, the form that DISPLAY needs.
  return `:${String(await new Promise((resolve) => screen.stdout.once('data', resolve))).trim()}`
}

const freePort = () =>
  new Promise((resolve) => {
    const server = createServer().listen(0, '127.0.0.1', () => {
      const { port } = server.address()
      // The number is handed out only when the server is closed, so that the driver can listen
      // there itself.
      server.close(() => resolve(port))
    })
  })

/** All connections of a person's browser go through here (SOCKS 5), so that they can be cut. */
const startWire = (person) =>
  new Promise((resolve) => {
    // The open sockets, each taken out when it closes. Going offline destroys these, and
    // `isOffline` refuses the new ones.
    person.wire = new Set()
    const server = createServer((socket) => {
      if (person.isOffline) return socket.destroy()
      socket
        .on('error', () => {})
        .once('data', () => {
          socket.write(Buffer.from([5, 0])) // Nobody has to say who he is.
          socket.once('data', (request) => {
            // The last two bytes of a SOCKS request are the port, high byte first: 31 and 144 are
            // 31 * 256 + 144 = 8080. The host before them isn't read; the connection goes to this
            // machine whatever was asked for.
            const there = connect(request.readUInt16BE(request.length - 2), '127.0.0.1', () => {
              // Version 5 and 0 for success, then an empty IPv4 address and port. It must go out
              // before the pipes are joined, because the browser waits for it before it sends
              // anything of its own.
              socket.write(Buffer.from([5, 0, 0, 1, 0, 0, 0, 0, 0, 0]))
              socket.pipe(there).pipe(socket)
            })
            // If one side fails or closes, the other goes too, so that the browser isn't left with
            // half a connection.
            there.on('error', () => socket.destroy())
            socket.on('close', () => there.destroy())
          })
        })
      person.wire.add(socket)
      socket.on('close', () => person.wire.delete(socket))
    }).listen(0, '127.0.0.1', () => resolve(server.address().port))
  })

/** Runs in the page. What the tests hold of it is kept there by number, and is gone with the document. */
function inPage(document, args, isKept, call, texts, done) {
  // `document` is here the id that `look` gave, not the DOM's. In another document the handles
  // would point to nothing, or to something else, so null goes back and `call` makes an error of
  // it.
  const page = window.__bidi
  if (page?.document !== document) return done(null)
  // Values come and go as plain data; all else the tests have put into words before.
  const write = (value) => {
    if (value === undefined || value === null) return { type: `${value}` }
    // Nodes are kept in any case, other objects when the caller wants a handle. The handle is the
    // index in `kept`: the third thing kept is "2". A node has it as `sharedId` too, by which
    // `input.setFiles` finds it.
    if (value instanceof Node || (isKept && typeof value === 'object')) {
      const handle = `${page.kept.push(value) - 1}`
      return value instanceof Node ? { type: 'node', handle, sharedId: handle } : { type: 'object', handle }
    }
    if (Array.isArray(value)) return { type: 'array', value: value.map(write) }
    // Objects travel as pairs: `{ a: 1 }` becomes `[['a', { type: 'number', value: 1 }]]`.
    if (typeof value === 'object') return { type: 'object', value: Object.entries(value).map(([key, one]) => [key, write(one)]) }
    return { type: typeof value, value }
  }
  const read = ({ type, value, handle, sharedId }) => {
    // Handles are strings, so "0" counts as true here and the first thing kept is found as well.
    if (handle ?? sharedId) return page.kept[handle ?? sharedId]
    if (type === 'array') return value.map(read)
    if (type === 'object') return Object.fromEntries(value.map(([key, one]) => [read(key), read(one)]))
    return type === 'null' ? null : value
  }
  // The page's policy forbids to evaluate text, so that came along as program.
  window.eval = (text) => texts.find(([known]) => text === known || text === `(${known})`)[1]()
  // Called inside a promise, so that an error thrown at once and a later rejection end in the same
  // handler. `done` is the callback for which `execute/async` holds the request open.
  new Promise((resolve) => resolve(call(...JSON.parse(args).map(read)))).then(
    (value) => done({ type: 'success', result: write(value), realm: `utility ${document}` }),
    (error) => done({ type: 'exception', exceptionDetails: { text: `${error?.name}: ${error?.message}\n${error?.stack}` } }),
  )
}

/** What a call brings along as text to be run: first of all the function itself. */
function programs([, , , expression, ...rest]) {
  // The fourth argument is the function and is taken whatever it looks like. Among the rest a
  // string counts only if it begins like a function: `(a) => a` does, "See you at ten" doesn't.
  const found = expression?.type === 'string' ? [expression.value] : []
  const visit = ({ type, value }) => {
    if (type === 'string' && /^(async\s*)?(function\b|\(.*\) =>|\w+ =>)/.test(value)) found.push(value)
    else if (Array.isArray(value)) for (const one of value.flat()) visit(one)
  }
  for (const one of rest) visit(one)
  return found
}

/** Begins a document that is new, and says where the page is. Its program may have begun before: nobody can be there earlier. */
function look(next, preloads) {
  // An existing record stays as it is. So the id that comes back equals `next` only on the first
  // look at a document, and only then do the preloads run.
  window.__bidi ??= { document: next, kept: [], errors: [] }
  const { document: id, errors } = window.__bidi
  if (id === next) {
    for (const run of preloads) run()
    addEventListener('error', ({ message }) => errors.push(message))
    addEventListener('unhandledrejection', ({ reason }) => errors.push(`${reason}`))
    // Takes the place of the page's own `console.error`: the words are collected for the next look
    // instead of printed.
    console.error = (...words) => errors.push(words.join(' '))
  }
  // `splice(0)` empties the list while reading it, so that each error is told once.
  return { id, url: location.href, errors: errors.splice(0), state: document.readyState }
}

/**
 * Press and release in one go. The element is looked up again for each event, because a menu that
 * has just opened may lie there by then; where there is none, nothing is sent.
 */
function rightClick({ x, y }) {
  const press = { bubbles: true, cancelable: true, composed: true, button: 2, clientX: x, clientY: y, pointerType: 'mouse' }
  for (const kind of ['pointerdown', 'mousedown', 'contextmenu', 'pointerup', 'mouseup']) {
    const Kind = kind.startsWith('pointer') ? PointerEvent : MouseEvent
    document.elementFromPoint(x, y)?.dispatchEvent(new Kind(kind, press))
  }
}

new WebSocketServer({ port: 0, host: '127.0.0.1' })
  .on('listening', function () {
    // The system chooses the port, so this line is where the caller learns it. `this` is the
    // server, which is why the listener is no arrow function.
    console.error(`WebDriver BiDi listening on ws://127.0.0.1:${this.address().port}`)
  })
  .on('connection', (socket) => {
    // One counter for people, documents and preloads, so that no number is given out twice on a
    // connection.
    let last = 0
    const people = new Map()
    // Each window with what was last told of it: document, address and state. `compare` makes
    // events out of the difference.
    const windows = new Map()
    const preloads = new Map()
    const tell = (method, params) => socket.send(JSON.stringify({ type: 'event', method, params }))

    /** A browser of its own. */
    async function open(person) {
      const port = await freePort()
      const env = { ...process.env, DISPLAY: await startScreen(person.size) }
      person.driver = start('WebKitWebDriver', [`--port=${port}`], { env, stdio: 'ignore' })
      // The driver wraps its answers in `value`, errors too. A failed request becomes an exception
      // with the driver's own words.
      const ask = async (method, path, body) => {
        const answer = await fetch(`http://127.0.0.1:${port}${path}`, { method, body: body && JSON.stringify(body) })
        const { value } = await answer.json()
        if (!answer.ok) throw new Error(`${value.error}: ${value.message}`)
        return value
      }
      // The driver needs a moment until it listens. Until then a refused connection counts as "not
      // yet" and is tried again after 20 ms.
      while (!(await ask('GET', '/status').catch(() => null))) await new Promise((resolve) => setTimeout(resolve, 20))
      const options = { args: ['--automation', `--proxy=socks5://127.0.0.1:${await startWire(person)}`] }
      const { sessionId } = await ask('POST', '/session', { capabilities: { alwaysMatch: { 'webkitgtk:browserOptions': options } } })
      // The end of the queue. Choosing a window and the request about it are one turn, so no other
      // request can choose another in between. A failure is caught on the queue alone: the caller
      // still gets it, and the next request runs all the same.
      let turn = Promise.resolve()
      let current
      /** One request after the other: each is about the window that was chosen last. */
      person.ask = (window, method, path, body) => {
        const answer = turn.then(async () => {
          if (window && window !== current) await ask('POST', `/session/${sessionId}/window`, { handle: window })
          if (window) current = window
          return ask(method, `/session/${sessionId}/${path}`, body)
        })
        turn = answer.catch(() => {})
        return answer
      }
      // 600,000 ms are ten minutes, so that the driver doesn't cut off a script that waits long in
      // the page.
      await person.ask(null, 'POST', 'timeouts', { script: 600_000, pageLoad: 600_000 })
      // Awaited, because `browsingContext.create` looks for the new window right afterwards.
      // `follow` runs as long as the person is there and can't be waited for.
      await discover(person)
      void follow(person)
    }

    async function discover(person) {
      const there = await person.ask(null, 'GET', 'window/handles')
      for (const id of there) {
        if (windows.has(id)) continue
        // Entered before anything is awaited. `follow` and a command may both be in here, and
        // whoever comes second must find the window, or it would be announced twice.
        windows.set(id, { id, person, document: '', url: 'about:blank', noticed: Promise.resolve() })
        tell('browsingContext.contextCreated', { context: id, userContext: person.id, url: 'about:blank', children: null, parent: null })
        await resize(windows.get(id))
        await notice(windows.get(id))
      }
      forget(person, there)
    }

    // `there` names the windows that are still open. Without it, as when a person is removed, all
    // windows of that person go.
    function forget(person, there = []) {
      for (const { id, person: owner } of windows.values()) {
        if (owner !== person || there.includes(id)) continue
        windows.delete(id)
        tell('browsingContext.contextDestroyed', { context: id, parent: null })
      }
    }

    async function follow(person) {
      // `browser.removeUserContext` sets `ask` to null, which ends this loop.
      while (person.ask) {
        const began = Date.now()
        try {
          await discover(person)
          for (const window of windows.values()) if (window.person === person) await notice(window)
        } catch (error) {
          // A window may close at any time.
          console.error(error.message)
        }
        // On a busy machine at most half of the time is spent with looking.
        await new Promise((resolve) => setTimeout(resolve, Math.max(LOOK_MS, Date.now() - began)))
      }
    }

    // The driver sets the outer size, but the viewport is the inner one, so the difference is
    // measured first. For 1280 x 800 with 85 px of bars above, the window becomes 1280 x 885.
    async function resize({ id, person }) {
      const script = 'return [outerWidth - innerWidth, outerHeight - innerHeight]'
      const [beside, above] = await person.ask(id, 'POST', 'execute/sync', { script, args: [] })
      const { width, height } = person.size
      await person.ask(id, 'POST', 'window/rect', { x: 0, y: 0, width: width + beside, height: height + above })
    }

    /** Tells what has happened to a window since the last time, and the number of its document. */
    function notice(window) {
      // One comparison of a window after the other: `follow` and a command may look at the same
      // time, and both would tell of the same change. An earlier failure is dropped here, so that
      // it doesn't stop the next look.
      window.noticed = window.noticed.catch(() => {}).then(() => compare(window))
      return window.noticed
    }

    async function compare(window) {
      const context = window.id
      // Offered as an id on each look, and used only if the document turns out to be new; the
      // numbers therefore have gaps.
      const next = `${context} ${++last}`
      const isMeant = ({ userContexts, contexts }) => (userContexts ?? contexts).some((id) => id === window.person.id || id === context)
      const begin = [...preloads.values()].filter(isMeant).map(({ functionDeclaration }) => functionDeclaration)
      // `look` and the preloads travel as source text. The list of declarations is joined by
      // commas, which makes it an array of functions in the page.
      const script = `return (${look})(arguments[0], [${begin}])`
      const now = await window.person.ask(context, 'POST', 'execute/sync', { script, args: [next] })
      // The old realms go before the new one is announced. The state is emptied, so that both
      // loading events below are told again for the new document.
      if (now.id !== window.document) {
        const about = { context, navigation: now.id, url: now.url, timestamp: Date.now() }
        for (const kind of ['main', 'utility']) tell('script.realmDestroyed', { realm: `${kind} ${window.document}` })
        tell('browsingContext.navigationStarted', about)
        tell('browsingContext.navigationCommitted', about)
        tell('script.realmCreated', { realm: `main ${now.id}`, type: 'window', context, origin: new URL(now.url).origin })
        Object.assign(window, { document: now.id, state: '' })
      } else if (now.url !== window.url) tell('browsingContext.historyUpdated', { context, url: now.url, timestamp: Date.now() })
      const about = { context, navigation: now.id, url: now.url, timestamp: Date.now() }
      // "loading" is stored as an empty state. A page that gets from there to "complete" between
      // two looks has both events told now, in their order; from "interactive" only the load is
      // left.
      if (!window.state && now.state !== 'loading') tell('browsingContext.domContentLoaded', about)
      if (window.state !== 'complete' && now.state === 'complete') tell('browsingContext.load', about)
      Object.assign(window, { url: now.url, state: now.state === 'loading' ? '' : now.state })
      for (const text of now.errors) tell('log.entryAdded', { type: 'javascript', level: 'error', text, source: { context } })
      return now.id
    }

    async function call({ target, functionDeclaration, arguments: args = [], resultOwnership }) {
      const window = windows.get(target.context)
      // Each text is paired with the same text as code, and `eval` in the page picks the code by
      // the text. A closing semicolon must go, since the code is put in brackets: `a => a;`
      // becomes `() => (a => a)`.
      const texts = [...new Set(programs(args))].map((text) => `[${JSON.stringify(text)}, () => (${text.replace(/;\s*$/, '')})]`)
      const script = `const [id, args, isKept, done] = arguments; (${inPage})(id, args, isKept, ${functionDeclaration}, [${texts}], done)`
      const given = [window.document, JSON.stringify(args), resultOwnership === 'root']
      const answer = await window.person.ask(window.id, 'POST', 'execute/async', { script, args: given })
      if (answer) return answer
      // Null means that the document has changed since the last look. The client hears of the new
      // one first, and then that its call has failed.
      await notice(window)
      throw new Error('The document is gone')
    }

    const answers = {
      'session.new': () => ({ sessionId: '1', capabilities: { browserVersion: 'WebKit', userAgent: 'WebKit' } }),
      'browser.createUserContext': () => {
        const id = `person ${++last}`
        // No browser starts yet; the first `browsingContext.create` for this person does that.
        people.set(id, { id, size: { width: 1280, height: 800 } })
        return { userContext: id }
      },
      'browser.removeUserContext': ({ userContext }) => {
        const person = people.get(userContext)
        // First, so that `follow` stops asking a driver that is about to be gone.
        person.ask = null
        person.driver?.kill()
        forget(person)
      },
      'emulation.setNetworkConditions': async ({ networkConditions, userContexts }) => {
        const person = people.get(userContexts[0])
        person.isOffline = Boolean(networkConditions)
        // The mark is set before the sockets are cut, so that a page that connects again at once
        // is refused. The proxy alone doesn't tell the pages, so they get the event by script.
        if (person.isOffline) for (const socket of person.wire) socket.destroy()
        const script = `dispatchEvent(new Event('${person.isOffline ? 'offline' : 'online'}'))`
        for (const { id, person: owner } of windows.values())
          if (owner === person) await person.ask(id, 'POST', 'execute/sync', { script, args: [] })
      },
      'browser.close': () => void setTimeout(end),
      'browsingContext.setViewport': async ({ userContexts, context, viewport }) => {
        const person = context ? windows.get(context).person : people.get(userContexts[0])
        // Kept for the person even without a browser or window: the screen and later windows take
        // their size from it. Only a window that is named is resized now.
        person.size = viewport
        if (context) await resize(windows.get(context))
      },
      'browsingContext.create': async ({ userContext }) => {
        const person = people.get(userContext)
        // Noted beforehand, because the driver's answer isn't used to tell which window is new: it
        // is the one of this person that wasn't here before.
        const before = new Set(windows.keys())
        if (person.ask) {
          await person.ask(null, 'POST', 'window/new', { type: 'tab' })
          await discover(person)
        } else await open(person)
        return { context: [...windows.values()].find((window) => window.person === person && !before.has(window.id)).id }
      },
      'browsingContext.navigate': async ({ context, url }) => {
        const window = windows.get(context)
        const before = window.document
        await window.person.ask(context, 'POST', 'url', { url })
        // The same id as before means that the document stayed, as when only the part after `#`
        // changes. There is no navigation to name then, and null is returned.
        const document = await notice(window)
        if (document !== before) return { navigation: document, url }
        // The page may have gone on, or back to where it was, before anybody looked.
        tell('browsingContext.fragmentNavigated', { context, navigation: null, url: window.url, timestamp: Date.now() })
        return { navigation: null, url }
      },
      'browsingContext.reload': async ({ context }) => {
        const window = windows.get(context)
        await window.person.ask(context, 'POST', 'refresh', {})
        await notice(window)
      },
      'browsingContext.traverseHistory': async ({ context, delta }) => {
        const window = windows.get(context)
        // Only the sign of `delta` counts: one step back or one forward.
        await window.person.ask(context, 'POST', delta < 0 ? 'back' : 'forward', {})
        await notice(window)
      },
      'browsingContext.close': ({ context }) => windows.get(context).person.ask(context, 'DELETE', 'window'),
      'browsingContext.captureScreenshot': async ({ context }) => ({
        data: await windows.get(context).person.ask(context, 'GET', 'screenshot'),
      }),
      'input.performActions': async ({ context, actions }) => {
        const { person } = windows.get(context)
        // The steps of all sources in one row, to round their places (10.6 becomes 11) and to find
        // a right click. The last move is kept with the person, since a press doesn't say where it
        // happens and may come in a later call.
        for (const step of actions.flatMap((source) => source.actions)) {
          if ('x' in step) Object.assign(step, { x: Math.round(step.x), y: Math.round(step.y) })
          if (step.type === 'pointerMove') person.pointer = step
          // With the right button nothing is passed on to the driver. The press does the whole
          // click in the page, so a release that comes in a call of its own is dropped.
          if (step.button !== 2) continue
          // The driver never lets go of the right button again.
          if (step.type === 'pointerDown')
            await person.ask(context, 'POST', 'execute/sync', { script: `(${rightClick})(...arguments)`, args: [person.pointer] })
          return
        }
        await person.ask(context, 'POST', 'actions', { actions })
      },
      'input.setFiles': async ({ context, element, files }) => {
        const { person } = windows.get(context)
        const script = 'return window.__bidi.kept[arguments[0]]'
        // The driver returns an element as an object with a single entry, and its value is the id
        // that the next request needs.
        const [id] = Object.values(await person.ask(context, 'POST', 'execute/sync', { script, args: [element.sharedId] }))
        // Several files go as one text, with a path on each line.
        await person.ask(context, 'POST', `element/${id}/value`, { text: files.join('\n') })
      },
      'script.callFunction': call,
      'script.evaluate': ({ expression, ...rest }) => call({ ...rest, functionDeclaration: `() => (${expression.replace(/;\s*$/, '')})` }),
      'script.addPreloadScript': (preload) => {
        preloads.set(`${++last}`, preload)
        return { script: `${last}` }
      },
      'script.removePreloadScript': ({ script }) => void preloads.delete(script),
    }

    // Messages don't wait for one another, so answers may come in another order; the `id` tells
    // which is which.
    socket.on('message', async (data) => {
      const { id, method, params } = JSON.parse(data)
      try {
        // A handler without a result is answered with an empty object, and so is a method that
        // isn't in the table: the client sees success in both cases.
        socket.send(JSON.stringify({ type: 'success', id, result: (await answers[method]?.(params)) ?? {} }))
      } catch (error) {
        console.error(method, error.message)
        socket.send(JSON.stringify({ type: 'error', id, error: 'unknown error', message: error.message }))
      }
    })
    socket.on('close', end)
  })
