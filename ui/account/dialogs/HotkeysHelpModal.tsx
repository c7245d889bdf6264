/*
 * Turns the HotkeyDefinitions table into a modal with one section for each scope and one row for
 * each key combination. Nothing is written out here, so a hotkey added to that table shows up
 * without a change to this component. The title ids serve both as message ids and as React keys,
 * so they have to differ between scopes and within one scope.
 */
import { useIntl } from 'react-intl'
import { capital } from '../../../app/texts'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { HotkeyDefinitions } from '../../main/hotkeys'
import type { DialogProps } from '../../main/modals/dialog'

/** Every key combination of the program, by where it works. */
export default function HotkeysHelpModal({ isOpen, onClose }: DialogProps<'hotkeysHelp'>) {
  const intl = useIntl()
  return (
    <ModalFrame isOpen={isOpen} onClose={onClose} width="xs" titleFormattedMessageId="modals.hotkeysHelp.modalTitle" testId="hotkeysHelp">
      {Object.values(HotkeyDefinitions).map(({ scopeTitleId, hotkeys }) => (
        <section key={scopeTitleId} className="mb-4">
          <h3 className="mb-1 font-medium text-sm text-typo-secondary">{intl.formatMessage({ id: scopeTitleId })}</h3>
          {Object.values(hotkeys).map(({ titleId, keyCombination }) => (
            <div key={titleId} className="flex min-h-10 items-center justify-between gap-4 text-sm">
              {capital(intl.formatMessage({ id: titleId }))}
              <kbd dir="ltr" className="rounded-md bg-background-backgroundLight px-2 py-0.5 font-mono text-typo-secondary text-xs">
                {keyCombination}
              </kbd>
            </div>
          ))}
        </section>
      ))}
    </ModalFrame>
  )
}
