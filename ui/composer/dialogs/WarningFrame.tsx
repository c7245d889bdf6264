/*
 * Lays out a warning in a dialog without a header: an optional icon, the message and, in the foot,
 * whatever buttons the caller passes. Having no header to name it, the dialog takes the message
 * itself as its accessible label.
 */
import type { CSSProperties, ReactNode } from 'react'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { Typography } from '../../kit/components/Typography'
import { Icon } from '../../kit/icons/Icon'

/** A large icon with a message below it. */
export function WarningFrame({
  isOpen,
  onClose,
  icon,
  iconColor = 'var(--color-warning)',
  text,
  buttons,
  testId,
}: {
  isOpen: boolean
  onClose: () => void
  icon: string | undefined
  iconColor?: string | undefined
  /**
   * Line breaks in it are kept by `whitespace-pre-line`, and `bdi` lets its direction follow its
   * own words.
   */
  text: string
  buttons: ReactNode
  testId: string
}) {
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      noHeader
      width="xs"
      fullScreenBelow="never"
      aria-label={text}
      testId={testId}
      className="max-w-[380px]"
      foot={<div className="flex flex-1 justify-center gap-3">{buttons}</div>}
    >
      <div className="flex flex-col items-center gap-4 pt-6 text-center" style={{ '--icon-color': iconColor } as CSSProperties}>
        {icon && <Icon name={icon} className="w-14" />}
        <Typography variant="body1" className="whitespace-pre-line leading-7">
          <bdi>{text}</bdi>
        </Typography>
      </div>
    </ModalFrame>
  )
}
