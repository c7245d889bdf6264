import { Suspense } from 'react'
import { getWhitebrandValues } from '../../../app/brand'
import { DialogContext } from '../../../ui/kit/components/fields/draft'
import { lazyUnit } from '../../../ui/kit/lazy-unit'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { OwnerForm } from './OwnerForm'

const BY_VIDEO = 2
const VideoCheck = lazyUnit(() => import('./VideoCheck'))

/** Who owns the wallet. Some brands take the owner's word, others want to see them. */
export default function WalletIdentityCheck(props: DialogProps<'walletAuth'>) {
  if (props.isAuthenticated || getWhitebrandValues().authenticationMethod !== BY_VIDEO)
    return (
      // The numbers that stand for a person and a bank account aren't kept on the device.
      <DialogContext value={null}>
        <OwnerForm {...props} />
      </DialogContext>
    )
  return (
    <Suspense>
      <VideoCheck {...props} />
    </Suspense>
  )
}
