import { useEffect, useLayoutEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { capital } from '../../../app/texts'
import { Button } from '../../kit/components/Button'
import { useKept } from '../../kit/components/fields/draft'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { Typography } from '../../kit/components/Typography'
import { whenHandsRest } from '../../kit/hooks/layers'
import type { DialogProps } from '../../main/modals/dialog'

/** Something to read and put away. */
export default function InfoModal({ isOpen, onClose, textId, text = '' }: DialogProps<'info'>) {
  const intl = useIntl()
  const [comes, setComes] = useState<'later' | 'now' | 'over a field'>('later')
  useLayoutEffect(
    () => whenHandsRest(() => setComes(document.activeElement?.matches('input, textarea, [contenteditable]') ? 'over a field' : 'now')),
    [],
  )
  // It may hold the only copy of what somebody wrote, which the service has refused: until it is put away, the next page shows it again.
  const [, keep] = useKept('text', '')
  useEffect(() => keep(text), [keep, text])
  const message = textId ? capital(intl.formatMessage({ id: textId })) : text
  return (
    <ModalFrame
      isOpen={isOpen && comes !== 'later'}
      onClose={onClose}
      // Nor does it go with the conversation.
      {...(text && { canClose: () => true })}
      noHeader
      width="xs"
      fullScreenBelow="never"
      aria-label={message}
      testId="info-modal"
      className="max-w-[380px]"
      foot={
        // Where somebody is typing, the next space or Enter must not put it away unread.
        <Button variant="contained" autoFocus={comes === 'now'} onPress={onClose} className="min-w-20">
          {intl.formatMessage({ id: 'button.ok' })}
        </Button>
      }
    >
      <Typography variant="body1" className="whitespace-pre-line pt-4 leading-7">
        {message}
      </Typography>
    </ModalFrame>
  )
}
