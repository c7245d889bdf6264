import DOMPurify from 'dompurify'
import { marked } from 'marked'
import { useMemo } from 'react'
import { openLink } from '../../../app/host'

/** Text and pictures as people write them, and nothing that runs or looks like a part of the program. */
const ALLOWED = {
  ALLOWED_TAGS: 'h1 h2 h3 h4 h5 h6 p br hr a b strong i em s del code pre blockquote ul ol li table thead tbody tr th td img'.split(' '),
  ALLOWED_ATTR: ['href', 'src', 'alt', 'dir', 'align', 'start'],
}

export const markdownHtml = (text: string): string =>
  DOMPurify.sanitize(marked.parse(text, { async: false, gfm: true }), ALLOWED)
    // A list's marks stand on the side where its text begins.
    .replace(/<([uo]l)(?=[ >])/g, '<$1 dir="auto"')

export function MarkdownText({ text, testId }: { text: string; testId: string }) {
  const html = useMemo(() => markdownHtml(text), [text])
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: a link's Enter arrives as a click
    // biome-ignore lint/a11y/noStaticElementInteractions: the links in it are what is pressed
    <div
      dir="auto"
      data-testid={testId}
      className="text-sm leading-7 [&_*]:[unicode-bidi:plaintext] [&_img]:my-2 [&_img]:max-w-full [&_img]:rounded-lg [&_hr]:my-4 [&_hr]:border-dividerBorder [&_a]:text-primary [&_a]:underline [&_blockquote]:border-dividerBorder [&_blockquote]:border-s-4 [&_blockquote]:ps-3 [&_h1]:mb-2 [&_h1]:font-bold [&_h1]:text-lg [&_h2]:mt-4 [&_h2]:mb-1 [&_h2]:font-bold [&_h2]:text-base [&_h3]:mt-3 [&_h3]:font-bold [&_li]:ms-5 [&_ol]:list-decimal [&_p]:mb-3 [&_ul]:list-disc"
      onClick={(event) => {
        const link = (event.target as Element).closest('a')
        if (!link) return
        event.preventDefault()
        openLink(link.href)
      }}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: sanitised above
      dangerouslySetInnerHTML={{ __html: html }}
    />
  )
}
