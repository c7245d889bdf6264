/*
 * Shows how many conversations are selected, with one button to drop the selection and one to
 * delete them. The selection lives in `SelectionStore`, and each way out, be it Escape, the layer,
 * the cancel button or unmounting, leads to the same `clearSelected`. The deletion gets it as its
 * callback too.
 */
import { useEffect } from 'react'
import { useIntl } from 'react-intl'
import { SidebarStore } from '../../../app/frame/sidebar'
import { useSelected, useStore } from '../../../app/state'
import { localizeDigits } from '../../../app/texts'
import { IconButton } from '../../kit/components/IconButton'
import { useEscape } from '../../kit/hooks/escape'
import { useLayer } from '../../kit/hooks/layers'
import { CloseIcon, DeleteIcon } from '../../kit/icons'
import { confirmDeletion } from './dialog-commands'
import { clearSelected, SelectionStore } from './selection'

/** Takes the search field's place while conversations are selected. */
export function SelectionBar() {
  const intl = useIntl()
  const selected = useStore(SelectionStore)
  useEscape(clearSelected)
  const isHome = useSelected(SidebarStore, ({ sidebarSelectedTab }) => sidebarSelectedTab === 'home')
  useLayer(isHome, { close: clearSelected })
  // `clearSelected` is returned as the cleanup, not called: mounting changes nothing, and the
  // selection is emptied when the bar goes away.
  useEffect(() => clearSelected, [])
  return (
    <div className="flex h-16 shrink-0 animate-[fade-in_120ms] items-center gap-2 px-3" data-testid="selection-bar">
      <IconButton aria-label={intl.formatMessage({ id: 'button.cancel' })} onPress={clearSelected}>
        <CloseIcon />
      </IconButton>
      <span className="flex-1 font-medium">{localizeDigits(selected.length)}</span>
      <IconButton
        color="error"
        aria-label={intl.formatMessage({ id: 'button.delete' })}
        data-testid="delete-selected"
        onPress={() => confirmDeletion(selected, clearSelected)}
      >
        <DeleteIcon />
      </IconButton>
    </div>
  )
}
