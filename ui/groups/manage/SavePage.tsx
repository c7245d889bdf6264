import type { ReactNode } from 'react'
import { SendButton } from '../../elements/SendButton'
import { Failure } from '../../kit/components/Failure'
import { ModalFoot } from '../../kit/components/ModalFrame'
import { useRequest } from '../../kit/hooks/request'

/** A page of a dialog with its own save button. It stays, with what was entered, until the saving has worked. */
export function SavePage({
  save,
  onDone,
  failureId,
  isDisabled,
  children,
}: {
  /** False when there is something to put right first, or somebody has thought better of it. */
  save: () => Promise<unknown> | false
  onDone: () => void
  failureId: string
  isDisabled?: boolean
  children: ReactNode
}) {
  const { isBusy, error, run } = useRequest('A group was not changed', async () => {
    const work = save()
    if (!work) return
    if ((await work) !== false) onDone()
  })
  return (
    <form
      noValidate
      className="flex min-h-0 flex-1 flex-col"
      onSubmit={(event) => {
        event.preventDefault()
        if (!isBusy && !isDisabled) void run()
      }}
    >
      <div className="min-h-0 flex-1 overflow-y-auto px-6 pt-3">{children}</div>
      <ModalFoot>
        <Failure error={error} textId={failureId} className="min-w-0 flex-1" />
        <SendButton type="submit" textId="button.save" isBusy={isBusy} disabled={isDisabled} data-testid="management-save" />
      </ModalFoot>
    </form>
  )
}
