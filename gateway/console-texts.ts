/*
 * Answers requests for three fixed texts, about, privacy and terms, from memory. The result tells
 * the caller whether the response has been taken care of; on false it is untouched.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'

const ABOUT = {
  fa: '## تاورون\n\nاین نسخه با سرویسی کوچک روی همین دستگاه کار می‌کند.\n\n- پیام‌ها، گروه‌ها و فایل‌ها همین‌جا نگهداری می‌شوند.\n- نقشه‌ها از openstreetmap.org می‌آیند، و پیش‌نمایش هر پیوند از همان صفحه: این‌ها نشانی اینترنتی این دستگاه را می‌بینند.',
  en: '## Tavrune\n\nThis version works with a small service on this machine.\n\n- Messages, groups and files are kept right here.\n- Maps come from openstreetmap.org, and the preview of a link from the page that it leads to: these see this machine’s internet address.',
}
const TERMS =
  '## شرایط استفاده\n\nاین نسخه برای آزمایش روی همین دستگاه است و هیچ تعهدی ندارد.\n\n---\n\n## Terms\n\nThis version is for trying things out on this machine. It comes without any promise.'
/**
 * Both languages in one text, since lang matters to the about text alone.
 */
const PRIVACY = `${ABOUT.fa}\n\n---\n\n${ABOUT.en}`

/** The texts that a brand keeps in the service's console. True when the address is one of them. */
export function serveConsoleText(address: string, request: IncomingMessage, response: ServerResponse): boolean {
  // The pattern covers the whole address: about?lang=fa gives the language fa, plain about falls
  // to English, and any other query doesn't match.
  const [, text, language] = /^\/openapi\/v1\/whiteBrand\/(about|privacy|termsAndConditions)(?:\?lang=(\w+))?$/.exec(address) ?? []
  if (!text) return false
  response.setHeader('Access-Control-Allow-Origin', '*')
  response.setHeader('Access-Control-Allow-Headers', 'white-brand-id')
  // A browser asks this way before it sends the white-brand-id header from another origin; it
  // needs the headers above and no body.
  if (request.method === 'OPTIONS') response.writeHead(204).end()
  else if (text === 'privacy') response.setHeader('Content-Type', 'application/json').end(JSON.stringify({ data: PRIVACY }))
  else if (text === 'termsAndConditions') response.setHeader('Content-Type', 'text/markdown; charset=utf-8').end(TERMS)
  else response.setHeader('Content-Type', 'text/markdown; charset=utf-8').end(language === 'fa' ? ABOUT.fa : ABOUT.en)
  return true
}
