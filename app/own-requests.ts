import { Api, type JsError } from '../api'
import { lasting } from '../api/lasting'
import { isOnline, whenOnline, whileOnline } from './account/online'
import { whenHandled } from './bridge/busy'
import { writtenText } from './chat/composer'
import { tellUndone } from './features/items'
import { MessagesDB } from './messages/database'
import { toUiMessage } from './messages/message'
import {
  messageOf,
  type Replaced,
  type Request,
  type RequestName,
  setWaitingRequests,
  type Written,
  waitingRequests,
} from './messages/own-changes'
import { tell } from './notices'
import { setting } from './peers/group'
import { isGroupPeer, type UiPeer } from './peers/peer'
import { tellRefusal } from './refusals'

// What somebody asks of the service and takes for done at once. It is kept until there is an answer, and asked again at the next start.

const STORED = lasting('unsent', 'own-requests')

function keep(requests: readonly Request[]): void {
  setWaitingRequests(requests)
  Api.preferencesPutString(STORED, requests.length > 0 ? JSON.stringify(requests) : null)
}

/** An edit that has waited would cover what its writer has made of the message on another device since. */
async function isCovering(peer: UiPeer, rid: string, { from, words }: Written): Promise<boolean> {
  await whenOnline()
  await whenHandled()
  const [row] = await MessagesDB(peer.key).getMessages([rid])
  // It may have been made already, and only the answer was lost.
  return row !== undefined && ![...from, words].includes(writtenText(toUiMessage(row)))
}

/** A long post's title and text, as they can be read and copied. */
export function postText(title: string | null, body: string | null): string {
  const html = (body ?? '').replace(/<\/(p|h\d|li|blockquote)>/g, '\n$&')
  return `${title ?? ''}\n${new DOMParser().parseFromString(html, 'text/html').body.textContent}`.trim()
}

async function textNow({ name, args: [about, rid] }: Request): Promise<string | null> {
  if (name === 'editGroupTitle') return Api.getGroup(about as number)?.name ?? null
  if (name === 'editGroupAbout') return Api.getGroup(about as number)?.about ?? ''
  if (name === 'editMyAbout') return Api.getUser(Api.getUid())?.about ?? ''
  const [row] = await MessagesDB((about as UiPeer).key).getMessages([rid as string])
  const content = row && toUiMessage(row).content
  return content?.content === 'longpost' ? postText(content.title, content.body) : null
}

/** A text that has waited would silently take the place of what was written since, by a colleague or on another device. */
async function isOvertaken(request: Request, { seen, words }: Replaced): Promise<boolean> {
  await whenOnline()
  await whenHandled()
  const now = await textNow(request)
  return now !== null && ![...seen, words].includes(now)
}

const isPinning = ({ name }: Pick<Request, 'name'>): boolean => name === 'pinMessage' || name === 'unpinMessage'
/** As it is stored; empty for none. */
const pinnedIn = (peer: UiPeer): string => setting(Api.getGroup(peer.id), 'meta-pinned-message') ?? ''

/** What an earlier request of the same person leaves pinned there counts as seen. */
const pinnedBefore = (peer: UiPeer): readonly string[] => [
  pinnedIn(peer),
  ...waitingRequests().flatMap((one) => (isPinning(one) && (one.args[0] as UiPeer).key === peer.key ? String(one.args[1] ?? '') : [])),
]

/** A colleague has pinned another message since: what has waited would take it away from everybody. */
async function isPinnedAnew({ args: [peer] }: Request, over: readonly string[]): Promise<boolean> {
  await whenOnline()
  await whenHandled()
  return !over.includes(pinnedIn(peer as UiPeer))
}

async function send(request: Request, isLate = !isOnline()): Promise<void> {
  const { name, args, written, replaced, over } = request
  try {
    if (over && isLate && (await isPinnedAnew(request, over))) return
    if (written && isLate && (await isCovering(args[0] as UiPeer, messageOf(request)!, written)))
      throw new Error('The message has another text by now')
    const isLost = replaced && (await isOvertaken(request, replaced))
    // It was deleted while this waited.
    if (!waitingRequests().includes(request)) return
    if (isLost) tellRefusal({ textId: 'message.changedMeanwhile', words: replaced.words })
    else await (Api[name] as (...args: readonly unknown[]) => Promise<void>)(...args)
    if (replaced?.draft) Api.preferencesPutString(replaced.draft, null)
  } catch (error) {
    if (!waitingRequests().includes(request)) return
    // A reaction to what somebody has deleted meanwhile is missed by nobody, nor is it that something was seen in a group that is gone.
    if (name.endsWith('Reaction') && (error as JsError | null)?.tag === 'MESSAGE_NOT_FOUND') return
    if (name === 'seenMessages') return console.warn('The service was not told what was seen', error)
    throw error
  } finally {
    keep(waitingRequests().filter((one) => one !== request))
  }
}

/** For a text that was refused while nobody could be asked to write on. */
export function keepWritten({ key, text, words }: Written): void {
  const isTaken = Boolean(Api.preferencesGetString(key))
  if (!isTaken) Api.preferencesPutString(key, text)
  tellRefusal({ textId: 'message.notSent', words: isTaken ? words : '' })
}

/** What was written in texts that are on their way, for whoever waits no longer. */
const writtenIn = new WeakMap<Promise<unknown>, string>()

/** Puts a text in the place of the one that was seen. Rejects when the service refuses. */
export function replaceText<Asked extends 'editGroupTitle' | 'editGroupAbout' | 'editMyAbout' | 'editJsonMessage'>(
  name: Asked,
  args: Parameters<(typeof Api)[Asked]>,
  { seen, ...replaced }: Omit<Replaced, 'seen'> & { seen: string },
): Promise<void> {
  const asked: Request = { name, args, written: null }
  // The own description belongs to nothing else.
  const placeOf = (one: Request) => [one.name, messageOf(one) ?? one.args.slice(0, -1)].join()
  const own = waitingRequests().flatMap((one) => (one.replaced && placeOf(one) === placeOf(asked) ? one.replaced.words : []))
  const request = { ...asked, replaced: { ...replaced, seen: [seen, ...own] } }
  keep([...waitingRequests(), request])
  const sent = send(request)
  writtenIn.set(sent, replaced.words)
  return sent
}

/** Rejects when the service refuses. */
export function request<Asked extends RequestName>(
  name: Asked,
  args: Parameters<(typeof Api)[Asked]>,
  written: Request['written'] = null,
): Promise<void> {
  const asked: Request = { name, args, written }
  // Edits that wait for the same message are his too.
  const own = waitingRequests().flatMap((one) =>
    one.written && messageOf(one) === messageOf(asked) ? [...one.written.from, one.written.words] : [],
  )
  const request = {
    ...asked,
    ...(written && { written: { ...written, from: [...written.from, ...own] } }),
    ...(isPinning(asked) && { over: pinnedBefore(args[0] as UiPeer) }),
  }
  keep([...waitingRequests(), request])
  return send(request)
}

/**
 * For a dialog that shows nothing of what waits: resolves once the service has agreed, or without a connection at once. The person is told
 * that it will be done then, and when it is refused after all.
 */
export async function agreed(requests: readonly Promise<unknown>[]): Promise<void> {
  const work = Promise.all(requests)
  if (await whileOnline(work)) return
  tell('common.savedLater')
  for (const one of requests) one.catch((error) => tellUndone(error, writtenIn.get(one)))
}

/** After a reset of the storage nobody is known yet, and the engine asks nothing about strangers. */
async function loadPeer({ name, args }: Request): Promise<void> {
  const [about] = args as [UiPeer | number | string]
  if (typeof about === 'object') await (isGroupPeer(about) ? Api.loadAndGetGroup(about.id) : Api.loadAndGetUser(about.id))
  else if (name.startsWith('editGroup')) await Api.loadAndGetGroup(about as number)
  else if (name.endsWith('Contact') || name === 'editContactName') await Api.loadAndGetUser(about as number)
}

/** Asks again for what the last run got no answer to, in the same order. `onRefused` draws a message again as it was. */
export async function resumeRequests(onRefused: (peer: UiPeer, rid: string) => void): Promise<void> {
  const stored = Api.preferencesGetString(STORED)
  try {
    // Only this file writes it, so it has this form.
    setWaitingRequests(stored ? (JSON.parse(stored) as Request[]) : [])
  } catch (error) {
    console.warn("What the last run asked for can't be read", error)
  }
  for (const request of waitingRequests()) {
    const [about] = request.args as [UiPeer | number]
    // Whoever can't be had has the request refused.
    await loadPeer(request).catch(() => {})
    send(request, true).catch((error) => {
      console.error('A change was refused', error)
      if (request.written) keepWritten(request.written)
      else tellRefusal({ textId: 'message.notSent', words: request.replaced?.words ?? '' })
      const rid = messageOf(request)
      if (rid) onRefused(about as UiPeer, rid)
    })
  }
}

/** The own user has deleted the message: whether the service still takes what was asked for it matters to nobody. */
export function forgetRequests(rid: string): void {
  if (waitingRequests().some((request) => messageOf(request) === rid))
    keep(waitingRequests().filter((request) => messageOf(request) !== rid))
}
