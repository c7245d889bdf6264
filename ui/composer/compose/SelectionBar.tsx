/*
 * Replaces the usual tools with those for selected messages: cancel, reply and delete. The
 * selection lives in the chat's message store, and the buttons follow it at each change. Reply
 * needs exactly one message. Delete hands the whole selection to a dialog and doesn't clear it
 * here.
 */
import { useRef } from 'react'
import { FormattedMessage, useIntl } from 'react-intl'
import { openModal } from '../../../app/modals'
import { useSelected } from '../../../app/state'
import { localizeDigits } from '../../../app/texts'
import { canDelete } from '../../conversation/actions/message-actions'
import { useChat } from '../../conversation/chat-context'
import { Button } from '../../kit/components/Button'
import { IconButton } from '../../kit/components/IconButton'
import { useEscape } from '../../kit/hooks/escape'
import { useLayer } from '../../kit/hooks/layers'
import { CloseIcon, DeleteIcon, ReplyIcon } from '../../kit/icons'

/** What can be done with the selected messages. */
export function SelectionBar({ isChannel }: { isChannel: boolean }) {
  const chat = useChat()
  const intl = useIntl()
  // Both the number of messages and their rights are read from this list: outside a channel, one
  // message that `canDelete` accepts is enough for the delete button to appear.
  const selected = useSelected(chat.messages, (state) => state.selected)
  const bar = useRef<HTMLDivElement>(null)
  // Escape and the closing of the layer end in the same call as the cancel button, so each way out
  // leaves the same state.
  useEscape(chat.clearSelected, bar)
  useLayer(true, { close: chat.clearSelected })
  const reply = () => {
    // The message is taken out before the selection is cleared, so `openReply` still gets it
    // afterwards. An empty selection gives undefined and opens nothing.
    const [only] = selected
    chat.clearSelected()
    if (only) chat.openReply(only.message)
  }
  return (
    <div ref={bar} className="flex min-h-15 items-center gap-2 px-2" data-testid="selection-bar">
      <IconButton aria-label={intl.formatMessage({ id: 'button.cancel' })} onPress={chat.clearSelected}>
        <CloseIcon />
      </IconButton>
      <span className="flex-1" />
      {selected.length === 1 && (
        <Button variant="tonal" startIcon={<ReplyIcon className="w-5" />} onPress={reply}>
          <FormattedMessage id="message.reply" />
        </Button>
      )}
      {!isChannel && selected.some(({ message, peer }) => canDelete(message, peer)) && (
        <Button
          variant="tonal"
          color="error"
          startIcon={<DeleteIcon className="w-5" />}
          onPress={() => openModal('deleteMultipleMessages', { messages: selected })}
        >
          <FormattedMessage
            id="message.multiple.delete"
            values={{ selectedNumber: localizeDigits(selected.length), small: (count) => <small>{count}</small> }}
          />
        </Button>
      )}
    </div>
  )
}
