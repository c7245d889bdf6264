/*
 * Stands in for the chat header while messages are selected: it shows how many there are and
 * offers to cancel, forward or delete. The selection is read from the chat's message store, so the
 * count and the buttons follow each change. Cancelling, Escape and the registered layer's close
 * lead to the same clearSelected. Forwarding and deleting only open a modal with the selected
 * messages; the work itself is done there.
 */
import { useIntl } from 'react-intl'
import type { SelectedMessage } from '../../../app/modals'
import { openModal } from '../../../app/modals'
import { useSelected } from '../../../app/state'
import { localizeDigits } from '../../../app/texts'
import { IconButton } from '../../kit/components/IconButton'
import { useEscape } from '../../kit/hooks/escape'
import { useLayer } from '../../kit/hooks/layers'
import { CloseIcon, DeleteIcon, ForwardIcon } from '../../kit/icons'
import { canDelete } from '../actions/message-actions'
import { useChat } from '../chat-context'
import { HEADER } from './BackButton'

/**
 * One such message in the selection is enough to hide both buttons outside a workgroup: two texts
 * and one 'json' can be neither forwarded nor deleted together.
 */
const isItem = ({ message: { content } }: SelectedMessage) => content.content === 'servicegroupact' || content.content === 'json'

/** The header while messages are selected. */
export function SelectionFace({ type }: { type: string | undefined }) {
  const intl = useIntl()
  const chat = useChat()
  const selected = useSelected(chat.messages, (state) => state.selected)
  const text = (id: string) => intl.formatMessage({ id })
  useEscape(chat.clearSelected)
  useLayer(true, { close: () => void chat.clearSelected() })
  // Items of a group live in its tables; there each is deleted by its own view.
  const canChange = type === 'workgroup' || !selected.some(isItem)
  return (
    <header className={`${HEADER} gap-2 px-2 tablet:px-3`} data-testid="selection-face">
      <IconButton aria-label={text('button.cancel')} onPress={chat.clearSelected} data-testid="clear-selection">
        <CloseIcon />
      </IconButton>
      <span
        key={selected.length}
        className="min-w-6 flex-1 animate-[count-in_100ms] font-medium text-lg tabular-nums"
        data-testid="selected-count"
      >
        {localizeDigits(selected.length)}
      </span>
      {canChange && (
        <IconButton
          aria-label={text('message.forward')}
          color="secondary"
          onPress={() => {
            // The modal gets the list held by this render before the selection is cleared.
            // Deleting doesn't clear it here.
            openModal('forward', { selectedMessages: selected })
            chat.clearSelected()
          }}
        >
          <ForwardIcon />
        </IconButton>
      )}
      {canChange && selected.some(({ message, peer }) => canDelete(message, peer)) && (
        <IconButton
          aria-label={text('message.delete')}
          color="error"
          data-testid="delete-selected"
          onPress={() => openModal('deleteMultipleMessages', { messages: selected })}
        >
          <DeleteIcon />
        </IconButton>
      )}
    </header>
  )
}
