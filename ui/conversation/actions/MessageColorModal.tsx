/*
 * Lets the user choose a colour for a message or go back to the default. Both ways lead through
 * one request: a chosen colour is written to the message as its 'bc' ext, and null removes that
 * ext. The dialog closes only when the change has been agreed, and an error is shown inside it.
 */
import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import type { UiMessage } from '../../../app/messages/message'
import { agreed, request } from '../../../app/own-requests'
import type { UiPeer } from '../../../app/peers/peer'
import { Button } from '../../kit/components/Button'
import { Failure } from '../../kit/components/Failure'
import { ColorField } from '../../kit/components/fields/choices'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { useRequest } from '../../kit/hooks/request'
import type { DialogProps } from '../../main/modals/dialog'
import { bubbleColor } from '../row/look'

/**
 * Merges the entry into the app's shared table of modals, from which `DialogProps` takes `peer`
 * and `message` below.
 */
declare module '../../../app/modals' {
  interface Modals {
    messageColorSelect: { peer: UiPeer; message: UiMessage }
  }
}

/** Gives a message a colour that everybody sees, or takes it away. */
export default function MessageColorModal({ isOpen, onClose, peer, message }: DialogProps<'messageColorSelect'>) {
  const intl = useIntl()
  const { isBusy, error, run } = useRequest('The message kept its colour', async (color: string | null) => {
    // Both branches must name the same key, 'bc', or the default button would leave the colour in
    // place.
    const change = color
      ? request('addMessageExt', [peer, message.rid, Api.createExtString('bc', color)])
      : request('removeMessageExt', [peer, message.rid, 'bc'])
    // If this rejects, `onClose` isn't reached and the choice can be made again.
    await agreed([change])
    onClose()
  })
  // Null here also disables the default button, as there is nothing to take away.
  const color = bubbleColor(message)
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      fullScreenBelow="never"
      titleFormattedMessageId="modals.messageColorSelect.modalTitle"
      testId="message-color"
      foot={
        <Button disabled={!color} isBusy={isBusy} onPress={() => void run(null)} data-testid="message-color-default">
          {intl.formatMessage({ id: 'modals.messageColorSelect.defaultColor' })}
        </Button>
      }
    >
      <ColorField
        value={color}
        onChange={(chosen) => void run(chosen)}
        disabled={isBusy}
        aria-label={intl.formatMessage({ id: 'modals.messageColorSelect.modalTitle' })}
      />
      <Failure error={error} />
    </ModalFrame>
  )
}
