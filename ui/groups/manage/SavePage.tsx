import { type ReactNode, useState } from 'react'
import { useIntl } from 'react-intl'
import { Button } from '../../kit/components/Button'
import { ModalFoot } from '../../kit/components/ModalFrame'
import { Typography } from '../../kit/components/Typography'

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
  const [state, setState] = useState<'idle' | 'saving' | 'failed'>('idle')
  const submit = async () => {
    const work = save()
    if (!work) return
    setState('saving')
    try {
      await work
      onDone()
    } catch (error) {
      console.error('A group was not changed', error)
      setState('failed')
    }
  }
  return (
    <form
      noValidate
      className="flex min-h-0 flex-1 flex-col"
      onSubmit={(event) => {
        event.preventDefault()
        if (state !== 'saving' && !isDisabled) void submit()
      }}
    >
      <div className="min-h-0 flex-1 overflow-y-auto px-6 pt-3">{children}</div>
      <ModalFoot>
        {state === 'failed' && (
          <Typography role="alert" variant="body2" color="error" className="min-w-0 flex-1">
            {intl.formatMessage({ id: failureId })}
          </Typography>
        )}
        <Button type="submit" variant="contained" isBusy={state === 'saving'} disabled={isDisabled} data-testid="management-save">
          {intl.formatMessage({ id: 'button.save' })}
        </Button>
      </ModalFoot>
    </form>
  )
}
