/*
 * Asks a question and runs the function that belongs to the chosen answer. The caller gives the id
 * of the question and may add a peer it is about, a quoted text, counted effects and a third
 * answer. These are first turned into words, which then serve twice: as the label for screen
 * readers and as the visible content. Cancelling just closes the dialog, and the other answers run
 * their function and close it afterwards.
 */
import { useIntl } from 'react-intl'
import { capital, groupKind } from '../../../app/texts'
import { Button } from '../../kit/components/Button'
import { Excerpt } from '../../kit/components/Excerpt'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { PeerAvatar } from '../../kit/components/PeerAvatar'
import { Typography } from '../../kit/components/Typography'
import { EmojiText } from '../../kit/text/EmojiText'
import type { DialogProps } from '../../main/modals/dialog'

/** A question with two answers, or three. */
export default function ConfirmModal({
  isOpen,
  onClose,
  textID,
  answerId = 'button.ok',
  what,
  effects = [],
  other,
  about,
  onConfirm,
}: DialogProps<'confirm'>) {
  const intl = useIntl()
  // For messages with plain values. The question itself is formatted separately, because its
  // strong tag needs a function.
  const text = (id: string, values?: Record<string, string | number>) => intl.formatMessage({ id }, values)
  // Nothing is awaited: the dialog closes at once, even if onConfirm has started a request. The
  // caller has to report a later failure itself.
  const confirm = () => {
    onConfirm()
    onClose()
  }
  // A bare id is a question without values, an object brings its values along.
  const { id, values } = typeof textID === 'string' ? { id: textID, values: undefined } : textID
  // Sentences name the kind of group in the language of the page, callers by its type.
  const all = { ...values, ...(values && 'type' in values && groupKind(String(values.type))) }
  // An effect with a count of 0 is dropped: of one with 3 and one with 0, a single line remains.
  // The lines are also the keys below, so they must differ.
  const done = effects.flatMap(([name, count]) => (count > 0 ? text(`modals.confirm.effects.${name}`, { count }) : []))
  // A text of nothing but spaces is empty after this, and no excerpt is drawn for it.
  const words = what?.trim()
  // Without a header there is no title to name the dialog, so the label carries the question, the
  // quoted text and the effects. A label can't hold elements, so strong joins its parts to plain
  // text here, while the visible question gets a real element.
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      noHeader
      width="xs"
      fullScreenBelow="never"
      aria-label={[
        intl.formatMessage({ id }, { ...all, strong: (parts) => parts.join('') }) as string,
        ...(words ? [words] : []),
        ...done,
      ].join(' ')}
      testId="confirm-modal"
      className="max-w-[380px]"
      foot={
        <>
          {/* Whoever types on, or presses Enter out of habit, has answered nothing. */}
          <Button color="secondary" autoFocus onPress={onClose} className="px-4">
            {text('button.cancel')}
          </Button>
          {other && (
            <Button
              color="error"
              className="px-4"
              data-testid="confirm-modal-other-button"
              onPress={() => {
                // Like confirm, runs without waiting and then closes.
                other.run()
                onClose()
              }}
            >
              {text(other.answerId)}
            </Button>
          )}
          <Button variant="contained" onPress={confirm} data-testid="confirm-modal-confirm-button" className="min-w-20">
            {text(answerId)}
          </Button>
        </>
      }
    >
      {about && (
        <div className="flex items-center gap-3 pt-5" data-testid="confirm-about">
          <PeerAvatar size="md" name={about.name} src={about.avatar} placeholder={about.placeholder} />
          <div className="min-w-0">
            <p dir="auto" className="line-clamp-2 font-medium text-typo-primary [overflow-wrap:anywhere]">
              <EmojiText text={about.name} />
            </p>
            {about.members ? (
              <p className="text-sm text-typo-secondary">{intl.formatMessage({ id: 'members' }, { numMembers: about.members })}</p>
            ) : null}
          </div>
        </div>
      )}
      <Typography variant="body1" className="whitespace-pre-line pt-4 leading-7">
        {capital(intl.formatMessage({ id }, { ...all, strong: (words) => <strong className="break-words font-medium">{words}</strong> }))}
      </Typography>
      {words && (
        <Excerpt>
          <p
            dir="auto"
            className="page-side max-h-36 overflow-y-auto whitespace-pre-line [overflow-wrap:anywhere]"
            data-testid="confirm-what"
          >
            <EmojiText text={words} />
          </p>
        </Excerpt>
      )}
      {done.map((line) => (
        <Typography key={line} variant="body2" color="secondary" className="pt-1 leading-6">
          {line}
        </Typography>
      ))}
    </ModalFrame>
  )
}
