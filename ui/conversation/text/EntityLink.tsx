import type { ReactNode } from 'react'
import { isDesktop, isOpenable, openLink } from '../../../app/host'
import { opensHere, rewriteLinkAddress } from './address'

/** An address in a text. The desktop program opens pages of the web in the system's browser. */
export function EntityLink({ address, children }: { address: string; children: ReactNode }) {
  const target = rewriteLinkAddress(address)
  if (!target.startsWith('#') && !isOpenable(target)) return <bdi dir="ltr">{children}</bdi>
  return (
    <a
      href={target}
      {...(!opensHere(target) && { target: '_blank', rel: 'noopener noreferrer' })}
      dir="ltr"
      onClick={(event) => {
        event.stopPropagation()
        if (!isDesktop() || target.startsWith('#')) return
        event.preventDefault()
        openLink(target)
      }}
      className="text-(--link) decoration-1 underline-offset-4 [unicode-bidi:isolate] hover:underline"
    >
      {children}
    </a>
  )
}
