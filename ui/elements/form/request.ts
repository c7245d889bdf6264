import { isWebPage } from '../../../app/host'

const ANSWER_WITHIN = 20_000

/** Asks an address that a form's author named. It learns nothing but what the body says. */
export async function askAddress(
  url: string,
  { headers, body }: { headers?: Readonly<Record<string, string>> | undefined; body?: unknown } = {},
): Promise<unknown> {
  if (!isWebPage(url)) throw new Error('This is no web address')
  const response = await fetch(url, {
    credentials: 'omit',
    referrerPolicy: 'no-referrer',
    signal: AbortSignal.timeout(ANSWER_WITHIN),
    headers: { ...headers, ...(body !== undefined && { 'content-type': 'application/json' }) },
    ...(body !== undefined && { method: 'POST', body: JSON.stringify(body) }),
  })
  if (!response.ok) throw new Error(`${response.status} ${response.statusText}`)
  return response.json()
}
