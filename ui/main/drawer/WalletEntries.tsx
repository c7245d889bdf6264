import { useQuery } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'
import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { getWhitebrandValues } from '../../../app/brand'
import { tellFailure } from '../../../app/failures'
import { openModal } from '../../../app/modals'
import { reportScreenView } from '../../../app/start/metrics'
import { Spinner } from '../../kit/components/Spinner'
import { DrawerEntry } from './DrawerEntry'

declare module '../../../app/modals' {
  interface Modals {
    walletsList: object
    /** With why the person is asked, and what follows once they have answered. */
    walletAuth: {
      shouldCompleteAuthText?: string
      /** Who it is, is known: only the bank account is asked for. */
      isAuthenticated?: boolean
      onAuthClick?(): void
    }
  }
}

const NOT_AUTHENTICATED = 0

/** The wallet and whether its owner's identity was checked. */
export function WalletEntries({ onClose }: { onClose: () => void }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const mustCheck = getWhitebrandValues().authenticationMethod !== 0
  const info = useQuery({ queryKey: ['getWalletUserInfo'], queryFn: () => Api.getWalletUserInfo(), enabled: mustCheck })
  const isChecked = !mustCheck || (info.data && info.data.status !== NOT_AUTHENTICATED)
  const isThere = useRef(true)
  useEffect(() => {
    isThere.current = true
    return () => void (isThere.current = false)
  }, [])

  const openIdentity = async () => {
    if (!mustCheck) return onClose()
    // Whoever presses before it is known waits for it, as long as the drawer is open.
    const { data, error } = info.data ? info : await info.refetch()
    if (!isThere.current) return
    if (!data) return tellFailure(error)
    onClose()
    if (data.status === NOT_AUTHENTICATED) return openModal('walletAuth')
    openModal('warning', {
      warningText: text('modals.wallet.walletAuth.authenticatedMessage'),
      icon: 'Success',
      iconColor: 'var(--color-success)',
    })
  }
  return (
    <div className="border-dividerBorder border-b py-2">
      <DrawerEntry
        icon="Contact"
        isOn={isChecked}
        onClick={() => void openIdentity()}
        end={info.isFetching && <Spinner className="size-5 text-typo-secondary" />}
      >
        {text(isChecked ? 'modals.wallet.walletAuth.authenticated' : 'modals.wallet.walletAuth.modalTitle')}
      </DrawerEntry>
      <DrawerEntry
        icon="Wallet"
        onClick={() => {
          reportScreenView('wallet')
          onClose()
          openModal('walletsList')
        }}
      >
        {text('wallet.title')}
      </DrawerEntry>
    </div>
  )
}
