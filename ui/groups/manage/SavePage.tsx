import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
import { Button } from '../../kit/components/Button'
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
  /** False when there is something to put right first. */
  save: () => Promise<unknown> | false
  onDone: () => void
  failureId: string
  isDisabled?: boolean
  children: ReactNode
}) {
  const intl = useIntl()
  const { isBusy, error, run } = useRequest('A group was not changed', async () => {
    const work = save()
    if (!work) return
    await work
    onDone()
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
        <Button type="submit" variant="contained" isBusy={isBusy} disabled={isDisabled} data-testid="management-save">
          {intl.formatMessage({ id: 'button.save' })}
        </Button>
      </ModalFoot>
    </form>
  )
}
