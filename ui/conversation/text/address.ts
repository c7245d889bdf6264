import { getWhitebrandValues } from '../../../app/brand'
import { withoutMarks } from '../../kit/text/marks'
import { findEntities } from './entities'

const hostOf = (address: string): string | null => (URL.canParse(address) ? new URL(address).host : null)

/** Phones write the first letter large. Of this one, a Turkish "i", browsers would make two letters. */
const withSmallI = (host: string): string => host.replaceAll('İ', 'i')

/** Where a written address leads: a page of the web, or for an invitation a place inside the app, which begins with "#". */
export function rewriteLinkAddress(text: string, joinEndpoint = getWhitebrandValues().joinEndpoint): string {
  const written = text.replace(/^(?:[a-z]+:)?(?:\/\/)?[^/?#]+/i, withSmallI)
  const invitations = joinEndpoint.replace(/\/join$/, '/v1/join').replace(/^https?:\/\//, '')
  const found = invitations ? written.toLowerCase().indexOf(invitations.toLowerCase()) : -1
  if (found >= 0 && /^(?:https?:)?(?:\/\/)?$/i.test(written.slice(0, found)))
    return `#/join/${written.slice(found + invitations.length).replace(/^\//, '')}`
  if (/^[a-z][a-z\d+.-]*:\/\//i.test(written)) return written
  return written.startsWith('//') ? `http:${written}` : `http://${written}`
}

/**
 * Conversations and invitations open in place, all else in a window of its own: somebody may name any page of the program, or another one
 * on its host.
 */
export function opensHere(target: string): boolean {
  const { joinEndpoint } = getWhitebrandValues()
  const host = hostOf(target)
  if (target.startsWith('#') || target.startsWith(`${joinEndpoint}/`)) return true
  if (host === location.host) return new URL(target).pathname === location.pathname && /^[^#]*#\/(im|join)(\/|$)/.test(target)
  return host !== null && host === hostOf(joinEndpoint)
}

const SCRIPTS = [
  /\p{Script=Latin}/u,
  /\p{Script=Cyrillic}/u,
  /\p{Script=Greek}/u,
  /\p{Script=Arabic}/u,
  /\p{Script=Armenian}/u,
  /\p{Script=Cherokee}/u,
]
/** Letters of other scripts that are drawn like Latin ones. */
const LIKE_LATIN = /^[-\dасеорхуѕіјһԁԛԝҽӏοανυρτικ]+$/u

/** A part of a host name that could be taken for another one, or holds a sign that looks like a dot or slash. */
const isDoubtful = (label: string): boolean =>
  /[^\0-\x7f]/.test(label) &&
  (SCRIPTS.filter((script) => script.test(label)).length > 1 || LIKE_LATIN.test(label) || /[^\p{L}\p{M}\p{N}\u200c_-]/u.test(label))

/** An address as it is shown: where its host could be taken for another one, by the letters that stand for it on the way. */
export function shownAddress(address: string): string {
  const text = withoutMarks(address)
  const [, before = '', host = ''] = /^((?:[a-z][a-z\d+.-]*:)?(?:\/\/)?(?:[^/?#]*@)?)([^/?#:]+)/i.exec(text) ?? []
  const labels = host.split('.')
  // Under "рф" nobody expects Latin names.
  if (/[^\0-\x7f]/.test(labels.at(-1)!)) return text
  if (!labels.some(isDoubtful) || !URL.canParse(`http://${host}`)) return text
  return `${before}${new URL(`http://${host}`).hostname}${text.slice(before.length + host.length)}`
}

const bare = (host: string): string => host.replace(/^www\./, '')

/** The host that a link leads to, where its words read as an address of another one, such as "https://bank.com@evil.com". */
export function unnamedHost(words: string, target: string): string | null {
  const named = findEntities(withoutMarks(words)).find(({ type }) => type === 'url')?.inner
  const [, seen = ''] = /^(?:[a-z][a-z\d+.-]*:)?(?:\/\/)?([^/\\?#@:%]+)/i.exec(withSmallI(named ?? '')) ?? []
  if (!seen.includes('.') || !URL.canParse(`http://${seen}`) || !URL.canParse(target)) return null
  const [one, other] = [bare(new URL(`http://${seen}`).hostname), bare(new URL(target).hostname)]
  return one === other || other.endsWith(`.${one}`) || one.endsWith(`.${other}`) ? null : other
}
