/*
 * Serves a few addresses that a browser opens and leaves all others to the caller. servePage cuts
 * the address into a page and a token, sets the shared headers and passes the token to one
 * handler. The payment and identity handlers answer a POST only once its body has been read, after
 * servePage has returned, so they hand a failure to fail themselves. A payment or an identity step
 * is claimed by the statement that changes its row, so sending it twice has no second effect.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { carryOut } from './changes'
import type { Service } from './service'
import { findAccount, move } from './wallet'

// What the service offers to a browser besides files: where invite links lead, the payment page, and the end of the identity check.

interface Charge {
  token: string
  account: string
  amount: number
  callback: string
}

/** True when the address is one of these. */
export function servePage(service: Service, request: IncomingMessage, response: ServerResponse): boolean {
  // '/v1/join/ab-1' gives the page 'v1/join' and the token 'ab-1'; a query or a closing slash
  // makes it no match. Nothing has been written to the response when this returns false.
  const [, page, token] = /^\/((?:v1\/)?join|v1\/groups\/invites|payment|identity)\/([\w-]+)$/.exec(request.url ?? '') ?? []
  if (!page || !token) return false
  response.setHeader('Access-Control-Allow-Origin', '*')
  // takePictures reads the Authorization header, which a page from another origin may send only
  // when the preflight allows it.
  response.setHeader('Access-Control-Allow-Headers', 'Authorization, Content-Type')
  if (request.method === 'OPTIONS') response.writeHead(204).end()
  else if (page.endsWith('join')) followLink(service, token, response)
  else if (page === 'payment') pay(service, token, request, response)
  else if (page === 'identity') takePictures(service, token, request, response)
  else invite(service, token, response)
  return true
}

function followLink({ settings }: Service, token: string, response: ServerResponse): void {
  if (settings.page) response.writeHead(302, { Location: `${settings.page}#/join/${token}` }).end()
  else response.writeHead(404).end()
}

/**
 * The token may be an invite or a short name; a deleted group is answered like an unknown one,
 * with 404 and {}.
 */
function invite({ store }: Service, token: string, response: ServerResponse): void {
  // Whoever has the link may know where it leads.
  const group = store.get<{ id: number; title: string; membersCount: number }>(
    `SELECT id, title, (SELECT count(*) FROM members WHERE grp = groups.id) AS membersCount FROM groups
     WHERE is_deleted = 0 AND (invite = ?1 OR short_name = ?1)`,
    token,
  )
  response.setHeader('Content-Type', 'application/json')
  response.writeHead(group ? 200 : 404).end(JSON.stringify(group ? { group } : {}))
}

/** Reads a body to its end and keeps at most so much of it. */
async function bodyOf(request: IncomingMessage, most: number): Promise<string> {
  let text = ''
  // Chunks beyond the limit are read and dropped, so the sender can finish. With most = 0 nothing
  // is kept, as 0 < 0 is false.
  for await (const chunk of request as AsyncIterable<Buffer>) if (text.length < most) text += chunk.toString('latin1')
  return text
}

/** Somebody who plays the bank: one button pays, the other doesn't. */
function pay(service: Service, token: string, request: IncomingMessage, response: ServerResponse): void {
  const charge = service.store.get<Charge>('SELECT * FROM charges WHERE token = ?', token)
  response.setHeader('Content-Type', 'text/html; charset=utf-8')
  response.setHeader('Content-Security-Policy', "default-src 'none'; style-src 'unsafe-inline'; frame-ancestors 'none'")
  if (!charge) {
    response.writeHead(404).end(paper('این پرداخت به پایان رسیده است.<br>This payment is over.'))
    return
  }
  if (request.method !== 'POST') {
    const amount = charge.amount.toLocaleString('fa-IR')
    response.end(
      paper(`<p>درگاه آزمایشی / Test payment</p><h1>${amount} ریال</h1>
        <form method="post"><button name="answer" value="pay">پرداخت / Pay</button> <button name="answer" value="cancel">انصراف / Cancel</button></form>`),
    )
    return
  }
  const work = bodyOf(request, 100).then((body) => {
    carryOut(service, () => {
      // Of two answers that both found the charge above, only one deletes the row, so the money
      // moves at most once. Cancelling deletes it too.
      const isOpen = service.store.run('DELETE FROM charges WHERE token = ?', token).changes > 0
      const to = findAccount(service, charge.account)
      if (isOpen && to && body === 'answer=pay') move(service, { to, amount: charge.amount, text: 'شارژ کیف پول', types: { to: 'DPS' } })
    })
    // 303 makes the browser fetch the callback with GET after its POST.
    response.writeHead(303, { Location: charge.callback }).end()
  })
  work.catch((error) => fail(service, error, response))
}

/** The browser may ask again. */
export function fail({ store }: Service, error: unknown, response: ServerResponse): void {
  console.error('A page could not be served:', store.explain(error))
  // Once the headers are out the status can't change, so cutting the connection is what is left to
  // show the failure.
  if (response.headersSent) response.destroy()
  else response.writeHead(503).end()
}

/**
 * The content goes in as markup, unescaped: pay passes fixed text and a formatted number.
 */
const paper = (
  content: string,
) => `<!doctype html><html lang="fa" dir="rtl"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>پرداخت</title><style>body{font:16px system-ui;display:grid;place-items:center;min-height:90vh;text-align:center}button{font:inherit;padding:.6em 1.4em}</style>
<main>${content}</main></html>`

/** The pictures are looked at by nobody and kept by nobody. */
function takePictures(service: Service, token: string, request: IncomingMessage, response: ServerResponse): void {
  const isKnown = request.method === 'POST' && request.headers.authorization === token
  const work = bodyOf(request, 0).then(() => {
    // The update clears the token it was found by, so a second upload matches no row and gets 403.
    const done =
      isKnown &&
      service.store.run("UPDATE identities SET step = 'ACQUIRER_STATUS_UPLOAD_SELF_VIDEO', token = '' WHERE token = ?", token).changes > 0
    response.writeHead(done ? 200 : 403).end()
  })
  work.catch((error) => fail(service, error, response))
}
