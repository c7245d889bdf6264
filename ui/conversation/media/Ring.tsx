import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { FileProgressStore } from '../../../app/chat/transfers'
import { ask } from '../../../app/modals'
import { useSelected } from '../../../app/state'
import { CloseIcon } from '../../kit/icons'
import { useChat } from '../chat-context'

/** How much of a transfer is done, around what stops it. Until the first bytes are through it turns. */
export function Ring({ percentage }: { percentage: number }) {
  return (
    <svg viewBox="0 0 44 44" aria-hidden="true" className="absolute inset-0 size-full motion-safe:animate-spin [animation-duration:2.4s]">
      <circle
        cx="22"
        cy="22"
        r="19"
        pathLength="100"
        strokeDasharray={`${Math.max(6, percentage)} 100`}
        strokeLinecap="round"
        className="fill-none stroke-current stroke-[2.5] transition-[stroke-dasharray] duration-300"
        transform="rotate(-90 22 22)"
      />
    </svg>
  )
}

/** Stops the upload of a message that is on its way, after a question. */
export function UploadButton({ rid, className }: { rid: string; className: string }) {
  const intl = useIntl()
  const chat = useChat()
  const percentage = useSelected(FileProgressStore, (transfers) => transfers[rid]?.percentage ?? 0)
  const stop = async () => {
    const peer = chat.target()?.peer
    if (peer && (await ask('modals.confirm.cancelUpload'))) Api.stopUpload(peer, rid)
  }
  return (
    <button
      type="button"
      data-testid="stop-upload"
      aria-label={intl.formatMessage({ id: 'message.stopUploading' })}
      onClick={stop}
      className={className}
    >
      <Ring percentage={percentage} />
      <CloseIcon className="w-5" />
    </button>
  )
}
