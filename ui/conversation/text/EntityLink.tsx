import type { ReactNode } from 'react'
import { isDesktop, isOpenable, openLink } from '../../../app/host'
import { ask } from '../../../app/modals'
import { opensHere, rewriteLinkAddress, unnamedHost } from './address'

// Firefox marks no words on buttons by itself, and would leave them out of what is copied.
const LOOK = 'select-text text-(--link) decoration-1 underline-offset-4 [unicode-bidi:isolate] hover:underline'

/**
 * An address in a text, or behind `words` of its writer. Where these read as an address of another host than it leads to, it asks first.
 * The desktop program opens pages of the web in the system's browser.
 */
export function EntityLink({
  address,
  words,
  className = LOOK,
  children,
}: {
  address: string
  words?: string
  className?: string
  children: ReactNode
}) {
  const target = rewriteLinkAddress(address)
  const dir = words === undefined ? 'ltr' : undefined
  if (!target.startsWith('#') && !isOpenable(target)) return <bdi dir={dir}>{children}</bdi>
  const host = unnamedHost(words ?? address, target)
  // Without an address of its own: browsers open those in many ways that ask nobody.
  if (host)
    return (
      <button
        type="button"
        data-link={target}
        dir={dir}
        onClick={async (event) => {
          event.stopPropagation()
          if (await ask({ id: 'modals.confirm.otherAddress', values: { host } }, { answerId: 'join.open' })) openLink(target)
        }}
        className={className}
      >
        {children}
      </button>
    )
  return (
    <a
      href={target}
      {...(!opensHere(target) && { target: '_blank', rel: 'noopener noreferrer' })}
      dir={dir}
      onClick={(event) => {
        event.stopPropagation()
        if (!isDesktop() || target.startsWith('#')) return
        event.preventDefault()
        openLink(target)
      }}
      className={className}
    >
      {children}
    </a>
  )
}
