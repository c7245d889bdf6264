/*
 * Lists the versions handed over by the caller with their notes, in the order given. The sections
 * are set right to left whatever the language of the page, and line breaks in the notes are kept.
 */
import { localizeDigits } from '../../../app/texts'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { EmojiText } from '../../kit/text/EmojiText'
import type { DialogProps } from '../../main/modals/dialog'

/** What a newly installed version brings. The notes are written in Persian only. */
export default function ChangelogModal({ isOpen, onClose, changes }: DialogProps<'changelog'>) {
  // Versions without a Persian note are left out, heading included. Without any changes the dialog
  // opens empty.
  const told = (changes ?? []).filter(({ changesFa }) => changesFa)
  return (
    <ModalFrame isOpen={isOpen} onClose={onClose} width="sm" titleFormattedMessageId="modals.changelog.title" testId="changelog">
      {told.map(({ version, changesFa }) => (
        <section key={version} dir="rtl" lang="fa" className="pb-5 text-typo-primary">
          <h3 className="font-medium text-base leading-8">{localizeDigits(version)}</h3>
          <p className="whitespace-pre-line text-sm leading-7">
            <EmojiText text={changesFa} />
          </p>
        </section>
      ))}
    </ModalFrame>
  )
}
