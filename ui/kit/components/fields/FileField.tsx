/*
 * Gives forms a field for one file and another for one picture, both with the chosen file held by
 * the parent. A pick or a drop passes through `useChosenFile`, and only a file that meets the
 * limits on kind and size reaches `onChange`; a refusal is kept here and shown as the field's
 * error. `useFileUrl` makes the address for the preview. Sending is the parent's task, which
 * reports its course through properties such as `progress` and `hasFailed`.
 */
import { type DragEvent, useEffect, useId, useRef, useState } from 'react'
import { asSeen, isSeenByAll, SEEN_BY_ALL } from '../../../../app/chat/picture'
import { takeFiles } from '../../../../app/picked-files'
import { formatFileSize, formatText } from '../../../../app/texts'
import { CameraIcon, CheckIcon, CloseIcon, DocumentIcon, DownloadIcon } from '../../icons'
import { useKitTexts } from '../../texts'
import { Button } from '../Button'
import { cx } from '../cx'
import { ProgressLine } from '../EmptyScreen'
import { IconButton } from '../IconButton'
import { Spinner } from '../Spinner'
import { FileInput } from './FileInput'
import { FieldFrame, type FieldProps, useField } from './field'
import { useReadingAround } from './reading'

/**
 * `hasFailed` goes before `progress`: the line gives way to the file's size, and the error appears
 * below. The compact form shows neither name, size nor progress, only the preview with the mark
 * for `uploadStatus` on it.
 */
export interface FileFieldProps extends FieldProps<File | null> {
  /** As the file input takes it: "image/*", ".pdf,.docx". */
  accept?: string
  /** In bytes. */
  maxSize?: number
  /** 0 to 100 while the file is sent. */
  progress?: number
  /** Where sending stands, when that isn't measured. What is there can't be taken out any more. */
  uploadStatus?: 'notStarted' | 'uploading' | 'uploaded'
  /** Only a small square, for rows and tables. */
  compact?: boolean
  /** The file could not be sent. */
  hasFailed?: boolean
  /**
   * Offered as a button only together with `hasFailed`, and not in the compact form.
   */
  onRetry?: () => void
}

/** Whether a file is of a kind that a list such as "image/*,.pdf" names. */
export function isAccepted(file: File, accept = ''): boolean {
  const kinds = accept.split(',').map((kind) => kind.trim().toLowerCase())
  // Splitting an empty text gives one empty entry, not none, so the joined text is checked.
  // Without a list every file is accepted.
  if (kinds.join('') === '') return true
  return kinds.some((kind) =>
    kind.startsWith('.')
      ? file.name.toLowerCase().endsWith(kind)
      : kind.endsWith('/*')
        ? file.type.startsWith(kind.slice(0, -1))
        : file.type === kind,
  )
}

/**
 * Checks what was picked and passes it on. A refused file never reaches `onChange`, so the value
 * from before stays in place beside the message.
 */
function useChosenFile({ accept = '', maxSize, onChange }: Pick<FileFieldProps, 'accept' | 'maxSize' | 'onChange'>) {
  const text = useKitTexts()
  const [refusal, setRefusal] = useState<string | null>(null)
  // The newest pick, compared by identity after waiting, so that a slow file can't replace one
  // that was chosen later.
  const last = useRef<Promise<File[]>>(undefined)
  const latest = useRef(onChange)
  // Reading a file may outlast several renders; the handler of the latest one is called, not the
  // one from the time of the pick.
  latest.current = onChange
  const take = async (picked: Promise<File[]>) => {
    last.current = picked
    // Only the first file counts when several are dropped. An empty pick leaves the value and the
    // message as they are.
    const [file] = await picked
    // Another one may have been picked while it was read.
    if (!file || last.current !== picked) return
    // Applies only to a field that was given exactly this list. It stands before the general check
    // because its message names the file.
    if (accept === SEEN_BY_ALL && !(await isSeenByAll(file))) return setRefusal(formatText('picture.refused', { name: file.name }))
    if (!isAccepted(file, accept)) return setRefusal(text('fileRefused'))
    // A file of exactly `maxSize` still passes, and without a `maxSize` there is no limit. What
    // counts is the size as picked, before `asSeen` has had the file.
    if (maxSize && file.size > maxSize) return setRefusal(text('fileTooLarge'))
    // Only fields whose list begins with images or videos go through `asSeen`; in the others the
    // file is passed on as it was picked.
    const ready = /^(image|video)\//.test(accept) ? await asSeen(file) : file
    // Asked again, since `asSeen` takes time too and another file may have been picked meanwhile.
    if (last.current !== picked) return
    setRefusal(null)
    latest.current(ready)
  }
  // `forget` clears the message only; emptying the value is left to the caller.
  return { refusal, take, forget: () => setRefusal(null) }
}

/** The address of a local file for as long as the component shows it. */
export function useFileUrl(file: Blob | string | null | undefined): string | undefined {
  const [url, setUrl] = useState<string>()
  useEffect(() => {
    if (!file || typeof file === 'string') return setUrl(undefined)
    const made = URL.createObjectURL(file)
    setUrl(made)
    // The browser keeps the file's data reachable until the address is revoked. This runs when
    // another file comes and when the component goes, so an address must not be kept beyond that.
    return () => URL.revokeObjectURL(made)
  }, [file])
  // An address given as text is there from the first render. One for a file is made in the effect,
  // so the first render has none yet.
  return typeof file === 'string' ? file : url
}

export function FileField({
  accept,
  maxSize,
  progress,
  uploadStatus = 'notStarted',
  compact,
  hasFailed,
  onRetry,
  ...props
}: FileFieldProps) {
  const text = useKitTexts()
  // Ties the label to the hidden input: a press on the label opens the file dialog without any
  // handler.
  const input = useId()
  const [isOver, setOver] = useState(false)
  const { refusal, take, forget } = useChosenFile({ accept, maxSize, onChange: props.onChange })
  // A refusal goes before a failed sending, and that before the parent's own error. The first two
  // are shown at once, even while the form still holds back its errors.
  const { frame } = useField({
    ...props,
    error: refusal ?? (hasFailed ? text('fileFailed') : props.error),
    showError: props.showError || Boolean(refusal) || hasFailed,
  })
  const file = props.value
  const state =
    uploadStatus === 'uploaded' ? (
      <CheckIcon color="primary" className="shrink-0" data-testid="file-uploaded" />
    ) : uploadStatus === 'uploading' ? (
      <Spinner className="size-6 shrink-0" />
    ) : (
      <IconButton
        size="small"
        aria-label={text('remove')}
        disabled={props.disabled}
        onPress={() => {
          // The hidden input stays usable while a file is shown, so a later refusal may stand
          // beside the earlier file and has to go with it.
          forget()
          props.onChange(null)
        }}
      >
        <CloseIcon fontSize="small" />
      </IconButton>
    )
  const reading = useReadingAround()
  const drop = (event: DragEvent) => {
    // Without this the browser would open the dropped file in place of the page, so it also runs
    // when the field is disabled.
    event.preventDefault()
    setOver(false)
    // The files are taken out right in the handler, since the browser empties `dataTransfer` once
    // the event is over.
    if (!props.disabled) reading.take(take(takeFiles(event.dataTransfer.files)))
  }
  return (
    <FieldFrame {...frame}>
      <FileInput id={input} accept={accept} disabled={props.disabled} data-testid={props.testId} className="peer sr-only" onPick={take} />
      {file && compact ? (
        <div className="relative flex size-12 items-center justify-center overflow-hidden rounded-lg bg-background-backgroundLight">
          <Preview file={file} compact />
          <span className="absolute flex rounded-full bg-background-backgroundPaper/75">{state}</span>
        </div>
      ) : file ? (
        <div className="overflow-hidden rounded-lg border border-dividerBorder">
          <Preview file={file} />
          <div className="flex min-h-14 items-center gap-3 px-3">
            <DocumentIcon color="primary" />
            <div className="min-w-0 flex-1">
              <bdi className="block truncate text-sm">{file.name}</bdi>
              {progress === undefined || hasFailed ? (
                <div className="text-typo-secondary text-xs">{formatFileSize(file.size)}</div>
              ) : (
                <ProgressLine value={progress} className="my-1.5" />
              )}
            </div>
            {hasFailed && onRetry && (
              <Button size="small" onPress={onRetry}>
                {text('retry')}
              </Button>
            )}
            {state}
          </div>
        </div>
      ) : (
        <label
          htmlFor={input}
          onDragOver={(event) => {
            // An element counts as a place to drop only if it cancels this event; otherwise
            // `onDrop` would never run.
            event.preventDefault()
            setOver(true)
          }}
          onDragLeave={() => setOver(false)}
          onDrop={drop}
          className={cx(
            compact ? 'size-12 min-h-0 overflow-hidden p-0' : 'min-h-20 px-4 py-3',
            'flex cursor-pointer flex-col items-center justify-center gap-0.5 rounded-lg border border-field border-dashed text-center text-sm transition-colors hover:border-primary peer-focus-visible:outline-2 peer-focus-visible:outline-primary',
            isOver && 'border-primary bg-background-backgroundLight',
          )}
        >
          <span className="flex items-center gap-2 font-medium text-primary">
            <DownloadIcon color="primary" className="w-5 rotate-180" />
            <span className={cx(compact && 'sr-only')}>{text('chooseFile')}</span>
          </span>
          {!compact && <span className="text-typo-secondary text-xs">{text('dropFile')}</span>}
        </label>
      )}
    </FieldFrame>
  )
}

/** What was picked, as it is: seen or heard. Nothing for a file of another kind. */
function Preview({ file, compact }: { file: File; compact?: boolean }) {
  const kind = file.type.split('/')[0]
  // The hook has to run at each render, so a kind without a preview passes null and no address is
  // made. The small square shows pictures only.
  const url = useFileUrl(kind === 'image' || (!compact && (kind === 'video' || kind === 'audio')) ? file : null)
  // Also the case in the first render of a picture, until its address has been made.
  if (!url) return compact ? <DocumentIcon color="primary" /> : null
  if (kind === 'image') return <img src={url} alt="" className={compact ? 'size-full object-cover' : 'max-h-52 w-full object-contain'} />
  // biome-ignore lint/a11y/useMediaCaption: what somebody has just picked has none
  if (kind === 'video') return <video src={url} controls playsInline className="max-h-52 w-full" />
  // biome-ignore lint/a11y/useMediaCaption: the same
  return <audio src={url} controls className="h-12 w-full px-3 pt-3" />
}

/**
 * `value` is declared anew because it may be an address as well; `onChange` still hands out only a
 * file or null.
 */
export interface PictureFieldProps extends Omit<FieldProps<File | null>, 'value'> {
  /** The chosen file, or the address of the picture that is there now. */
  value: File | string | null
  maxSize?: number
  progress?: number
  hasFailed?: boolean
  /** Round for people and groups. */
  isRound?: boolean
  /** Width by height of the place that the picture is for: one sees what will be cut off. */
  ratio?: number
}

/** A picture with its preview. */
export function PictureField({ maxSize, progress, hasFailed, isRound = true, ratio, ...props }: PictureFieldProps) {
  const text = useKitTexts()
  const input = useId()
  const url = useFileUrl(props.value)
  // The list is fixed, so each picture has to pass `isSeenByAll`, and a refusal by it names the
  // file.
  const { refusal, take, forget } = useChosenFile({ accept: SEEN_BY_ALL, maxSize, onChange: props.onChange })
  const { frame } = useField({
    ...props,
    error: refusal ?? (hasFailed ? text('fileFailed') : props.error),
    showError: props.showError || Boolean(refusal) || hasFailed,
  })
  // With a `ratio` the preview keeps about the same area whatever its shape: 1 gives 160 by 160,
  // and 2.25 gives 240 by about 107. The width ends at 280, so a ratio of 4 gives 280 by 70
  // instead of 320 by 80.
  return (
    <FieldFrame {...frame} className={cx('items-center', props.className)}>
      <div className="relative">
        <FileInput
          id={input}
          accept={SEEN_BY_ALL}
          aria-label={text('choosePicture')}
          disabled={props.disabled}
          data-testid={props.testId}
          className="peer sr-only"
          onPick={take}
        />
        <label
          htmlFor={input}
          title={text('choosePicture')}
          className={cx(
            'group relative flex size-24 cursor-pointer items-center justify-center overflow-hidden bg-background-backgroundDark peer-focus-visible:outline-2 peer-focus-visible:outline-offset-2 peer-focus-visible:outline-primary',
            isRound ? 'rounded-full' : 'w-40 rounded-xl',
          )}
          {...(ratio && { style: { width: Math.min(280, 160 * Math.sqrt(ratio)), height: 'auto', aspectRatio: ratio } })}
        >
          {url && <img src={url} alt="" className="size-full object-cover" />}
          <span
            className={cx(
              'absolute inset-0 flex items-center justify-center transition-opacity',
              url ? 'bg-black/40 opacity-0 [--icon-color:#fff] group-hover:opacity-100' : '[--icon-color:var(--color-text-secondary)]',
            )}
          >
            <CameraIcon className="w-7" />
          </span>
        </label>
        {props.value && !props.disabled && (
          <IconButton
            size="small"
            aria-label={text('remove')}
            className="absolute -end-1 -top-1 size-7 bg-background-backgroundPaper shadow-2"
            onPress={() => {
              forget()
              // Null also takes away a picture that was there as an address, not only one that has
              // just been chosen.
              props.onChange(null)
            }}
          >
            <CloseIcon className="w-4" />
          </IconButton>
        )}
      </div>
      {progress !== undefined && !hasFailed && <ProgressLine value={progress} className="mt-2 w-24" />}
    </FieldFrame>
  )
}
