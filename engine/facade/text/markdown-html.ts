import { type LinkSpan, type MarkdownSection, parseMarkdown, type Span } from './markdown'

/**
 * A message text as HTML. `joinEndpoint` is the address under which the brand's groups are joined; such links stay in the program.
 * The links carry a click handler, which a page without inline scripts ignores: this text is no way to draw messages there.
 */
export const renderMarkdownHtml = (text: string, joinEndpoint = ''): string =>
  parseMarkdown(text)
    .map((section) => `<p>${renderSection(section, joinEndpoint)}</p>`)
    .join('')

const renderSection = (section: MarkdownSection, joinEndpoint: string): string =>
  section.kind === 'code' ? `<pre><code>${htmlEscape(section.code)}</code></pre>` : renderSpans(section.spans, joinEndpoint)

const renderSpans = (spans: readonly Span[], joinEndpoint: string): string => spans.map((span) => renderSpan(span, joinEndpoint)).join('')

function renderSpan(span: Span, joinEndpoint: string): string {
  switch (span.kind) {
    case 'text':
      return htmlEscape(span.text).replaceAll('\n', '<br/>')
    case 'bold':
      return `<b>${renderSpans(span.children, joinEndpoint)}</b>`
    case 'italic':
      return `<i>${renderSpans(span.children, joinEndpoint)}</i>`
    case 'link':
      return renderLinkAnchor(span, joinEndpoint)
  }
}

function renderLinkAnchor({ title, url }: LinkSpan, joinEndpoint: string): string {
  const href = url.startsWith('send:') ? encodeAddress(url) : sanitizeUri(url)
  const token = joinToken(href, joinEndpoint)
  const [target, address] = token === undefined ? ['_blank', href] : ['_self', `#/join/${token}`]
  return `<a target="${target}" onClick="window.messenger.handleLinkClick(event)" href="${htmlEscape(address)}">${htmlEscape(title)}</a>`
}

function joinToken(href: string, joinEndpoint: string): string | undefined {
  const place = joinEndpoint.toLowerCase().replaceAll('http://', '').replaceAll('https://', '').replace(/\/$/, '')
  if (place === '') return undefined
  const marker = `://${place}/`
  const start = href.toLowerCase().indexOf(marker)
  return start > 0 ? href.slice(start + marker.length) : undefined
}

const SAFE_SCHEMES = ['http', 'https', 'ftp', 'mailto']

/** An address that is safe to open, or "#". One without a scheme is a web address. */
function sanitizeUri(url: string): string {
  const scheme = /^([^:/#]*):/.exec(url)?.[1]
  // "example.com:8080" has a port, not a scheme.
  const hasPort = scheme?.includes('.') && /^\d{1,5}(?:[/?#]|$)/.test(url.slice(scheme.length + 1))
  if (scheme === undefined || hasPort) return `http://${encodeAddress(url)}`
  return SAFE_SCHEMES.includes(scheme.toLowerCase()) ? encodeAddress(url) : '#'
}

/** Percent-encodes what can't stand in an address and keeps what is encoded already. */
const encodeAddress = (url: string): string =>
  encodeURI(url.toWellFormed())
    .replace(/%5B/g, '[')
    .replace(/%5D/g, ']')
    .replace(/%25([\dA-Fa-f]{2})/g, '%$1')

const ENTITIES: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }
export const htmlEscape = (text: string): string => text.replace(/[&<>"']/g, (character) => ENTITIES[character]!)
