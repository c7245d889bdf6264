/*
 * Draws a dialog with one button for each choice it is given. The caller owns the open state and
 * the actions; a press runs the chosen action and then asks the caller to close.
 */
import { useIntl } from 'react-intl'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { Icon } from '../../kit/icons/Icon'

/**
 * `testId` is also the React key, so it must differ between the choices of one dialog.
 */
export interface NewItemChoice {
  textId: string
  icon: string
  testId: string
  /**
   * Called detached from its object, so it can't rely on `this`.
   */
  run(): void
}

/** Asks what is to be made. */
export function NewItemModal({
  titleId,
  choices,
  isOpen,
  onClose,
}: {
  titleId: string
  /**
   * The first one takes the focus, so the order matters.
   */
  choices: readonly NewItemChoice[]
  isOpen: boolean
  onClose: () => void
}) {
  const intl = useIntl()
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      fullScreenBelow="never"
      titleFormattedMessageId={titleId}
      foot={null}
      testId="new-item-modal"
    >
      <div className="flex gap-3 pt-2">
        {choices.map(({ textId, icon, testId, run }, index) => (
          <button
            key={testId}
            type="button"
            // biome-ignore lint/a11y/noAutofocus: the dialog asks one question
            autoFocus={index === 0}
            data-testid={testId}
            onClick={() => {
              // Runs before closing: if it throws, `onClose` isn't reached. A promise it returns
              // isn't awaited.
              run()
              onClose()
            }}
            className="flex h-28 min-w-0 flex-1 flex-col items-center justify-center gap-2 rounded-2xl border border-dividerBorder text-sm transition-colors [--icon-color:var(--color-primary)] hover:border-primary hover:bg-[color-mix(in_oklab,var(--color-primary)_6%,transparent)]"
          >
            <Icon name={icon} className="w-8" />
            {intl.formatMessage({ id: textId })}
          </button>
        ))}
      </div>
    </ModalFrame>
  )
}
