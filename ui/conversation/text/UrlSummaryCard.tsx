/*
 * Picks one address out of a text and draws a linked card with that page's title and description.
 * An almost empty placeholder is watched until it comes into view; only then is the page loaded,
 * and the card fills in if the answer isn't null.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import { EntityLink } from './EntityLink'
import { loadPreview, type Preview, previewedAddress } from './preview'

/** What the first page that a text links to says about itself. Nobody's page is asked before its message was in view. */
export function UrlSummaryCard({ text }: { text: string }) {
  const address = useMemo(() => previewedAddress(text), [text])
  // The key remounts the card when the address changes, so the former page's preview never stands
  // under the new link.
  return address && <PageCard key={address} address={address} />
}

function PageCard({ address }: { address: string }) {
  const place = useRef<HTMLDivElement>(null)
  const [preview, setPreview] = useState<Preview | null>(null)
  useEffect(() => {
    // An answer may come after the cleanup below; this flag keeps it from being set.
    let isShown = true
    const observer = new IntersectionObserver(([entry]) => {
      if (!entry?.isIntersecting) return
      // One sighting is enough: scrolling back and forth starts no further load.
      observer.disconnect()
      void loadPreview(address).then((found) => isShown && setPreview(found))
    })
    observer.observe(place.current!)
    return () => {
      isShown = false
      observer.disconnect()
    }
  }, [address])
  return (
    <div ref={place} data-uncopied="" className="min-h-px">
      {preview && (
        <EntityLink address={address}>
          <span
            className="my-1 block rounded-md border-(--link) border-s-[3px] bg-[color-mix(in_oklab,var(--link)_8%,transparent)] px-2 py-1 text-[0.8125rem] text-typo-primary leading-[1.125rem]"
            dir="auto"
          >
            <span className="line-clamp-2 font-medium">{preview.title}</span>
            {preview.description && <span className="line-clamp-3 text-(--quiet)">{preview.description}</span>}
          </span>
        </EntityLink>
      )}
    </div>
  )
}
