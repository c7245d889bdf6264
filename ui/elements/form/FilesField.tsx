/*
 * Lets somebody pick files and lists them beside those sent before. In the answer a File is newly
 * picked, a string is the rid of a message, and a lost file has only its name. `take` prepares a
 * pick, checks the length of videos and merges it into the newest answers; `remove` takes one out
 * by its position. Both hand a whole new list to `onChange`, and only the notice about length is
 * state of this component. Picked draws the list, with names that useNames looks up.
 */
import { useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { asSeen } from '../../../app/chat/picture'
import { capital, localizeDigits } from '../../../app/texts'
import { readVideo } from '../../composer/attach/video-file'
import { Button } from '../../kit/components/Button'
import { cx } from '../../kit/components/cx'
import { FileInput } from '../../kit/components/fields/FileInput'
import { FieldFrame, useField } from '../../kit/components/fields/field'
import { IconButton } from '../../kit/components/IconButton'
import { LongList } from '../../kit/components/LongList'
import { CloseIcon, DocumentIcon, DownloadIcon } from '../../kit/icons'
import { useKitTexts } from '../../kit/texts'
import { Files } from './AnswerText'
import { type FileAnswer, FormFieldType, isLost } from './element'
import type { AnswerProps } from './FormField'
import { FormMediaGrid, type MediaItem } from './media'
import { useMessagesByRids } from './place'
import { allowedEndings, limitOf } from './rules'

/**
 * FILE has no entry: unless the element lists endings, `accept` is then undefined and the
 * browser's picker isn't narrowed.
 */
const ANY: Readonly<Record<number, string>> = { [FormFieldType.PHOTO]: 'image/*', [FormFieldType.VIDEO]: 'video/*' }

/** Files, photos or videos: those picked now beside those sent before. */
export function FilesField(props: AnswerProps) {
  const intl = useIntl()
  const input = useRef<HTMLInputElement>(null)
  const { element, disabled, onChange } = props
  // A single value is wrapped, and null or an empty string becomes an empty list, so the code
  // below can count on an array.
  const answers = (Array.isArray(props.value) ? props.value : props.value ? [props.value] : []) as FileAnswer[]
  // `take` waits several times, and the field may be drawn again meanwhile. Its closure would
  // still hold the answers and the handler from the time of the pick, while this ref, set on each
  // render, has the current ones.
  const latest = useRef({ answers, onChange })
  latest.current = { answers, onChange }
  // Set by a refused pick and cleared by the next one that is short enough.
  const [tooLong, setTooLong] = useState(false)
  // A limit of 0 counts as none, because this value is tested for being truthy, here and in
  // `take`.
  const limit = limitOf(element.ext?.durationLimit)
  const tooLongText =
    tooLong && limit ? intl.formatMessage({ id: 'formValidation.videoDurationLimit' }, { limit: localizeDigits(limit) }) : null
  // The notice about length goes before the form's own error. Errors show as soon as there is an
  // answer, even if the form hasn't asked for them yet.
  const { frame, control } = useField({
    ...props,
    value: answers,
    error: tooLongText ?? props.error,
    showError: props.showError || answers.length > 0 || tooLong,
  })
  const most = limitOf(element.ext?.maxFileCount)
  // Photos may be several unless the limit is exactly 1; files and videos are single unless a
  // limit other than 1 is set. With `most` null a photo field takes several and a file field one.
  const takesSeveral = element.type === FormFieldType.PHOTO ? most !== 1 : most !== null && most !== 1
  // A setting of nothing but blanks counts as no endings at all.
  const ownEndings = element.ext?.allowedTypes?.trim() ? allowedEndings(element) : []

  const take = async (files: Promise<File[]>) => {
    const isShown = element.type !== FormFieldType.FILE
    // Photos and videos go through asSeen, other files stay as they are. Promise.all keeps the
    // order in which they were picked.
    const picked = await Promise.all((await files).map((file) => (isShown ? asSeen(file) : file)))
    // An empty pick has to end here: where a single file is asked for, the pick replaces the
    // answer, and an empty list would wipe it out.
    if (picked.length === 0) return
    if (element.type === FormFieldType.VIDEO && limit) {
      const facts = await Promise.all(picked.map(readVideo))
      // One long video refuses the whole pick. With a limit of 30, lengths of 12 and 31 are
      // refused together, while exactly 30 passes.
      const isTooLong = facts.some(({ duration }) => duration > limit)
      setTooLong(isTooLong)
      if (isTooLong) return
    }
    // Where one is asked for, another one takes its place. Others may have been picked while these were read.
    const now = latest.current
    // Where several are taken, [a, lost b] and a pick of b give [a, b]: the lost entry goes, and
    // the new file is added at the end.
    now.onChange(takesSeveral ? [...withoutFound(now.answers, picked), ...picked] : picked)
  }
  // Goes by position, since two files may have the same name. Removing the last one sends an empty
  // list, while the button that clears all sends null.
  const remove = (index: number) => onChange(answers.filter((_, at) => at !== index))

  return (
    <FieldFrame {...frame}>
      <FileInput
        {...control}
        ref={input}
        hidden
        multiple={takesSeveral}
        accept={ownEndings.length > 0 ? ownEndings.map((ending) => `.${ending.toLowerCase()}`).join(',') : ANY[element.type]}
        data-testid={props.testId}
        onPick={take}
      />
      {answers.length > 0 && (
        <LongList items={answers}>
          {(shown) => <Picked type={element.type} answers={shown} {...(!disabled && { onRemove: remove })} />}
        </LongList>
      )}
      {!(disabled && answers.length > 0) && (
        <div className="flex flex-wrap items-center gap-2">
          <Button
            variant="tonal"
            disabled={disabled || (takesSeveral && most !== null && answers.filter((answer) => !isLost(answer)).length >= most)}
            startIcon={<DownloadIcon className="w-5 rotate-180" />}
            onPress={() => input.current?.click()}
          >
            {capital(intl.formatMessage({ id: 'form.upload' }))}
          </Button>
          {answers.length > 1 && !disabled && (
            <Button color="secondary" onPress={() => onChange(null)}>
              {intl.formatMessage({ id: 'form.clearAll' })}
            </Button>
          )}
          {!takesSeveral && !disabled && answers.length === 1 && (
            <span className="text-typo-secondary text-xs">{intl.formatMessage({ id: 'form.onlyOneFile' })}</span>
          )}
          {ownEndings.length > 0 && (
            <span className="text-typo-secondary text-xs">
              {capital(intl.formatMessage({ id: 'form.allowedTypes' }))}: <bdi>{ownEndings.join(', ')}</bdi>
            </span>
          )}
        </div>
      )}
    </FieldFrame>
  )
}

/** Each file that is picked again takes the place of one lost file of its name. */
function withoutFound(answers: readonly FileAnswer[], picked: readonly File[]): FileAnswer[] {
  const names = picked.map(({ name }) => name)
  return answers.filter((answer) => {
    // What isn't lost gets -1 and stays, whatever its name is.
    const at = isLost(answer) ? names.indexOf(answer.name) : -1
    // A name is used up by its first match. If two files named a are lost and one a is picked, the
    // first entry goes and the second stays.
    if (at >= 0) names.splice(at, 1)
    return at < 0
  })
}

/** Photos in squares, other files in lines, as are those of which only the name is left. */
function Picked({ type, answers, onRemove }: { type: number; answers: readonly FileAnswer[]; onRemove?: (index: number) => void }) {
  const text = useKitTexts()
  // As long as `answers` and in the same order, on which the lookups by index below rely.
  const names = useNames(answers)
  // A lost photo has no image to show, so a single one turns the whole list into lines, where it
  // can be marked. Videos are listed in lines as well.
  if (type === FormFieldType.PHOTO && !answers.some(isLost))
    return (
      <div className="mb-2">
        <FormMediaGrid
          items={answers.map((answer, index): MediaItem => {
            // A new photo is its own source, and one sent before is shown from its message's
            // address, which is empty until the message is found. The position serves as id, and
            // `onDelete` turns it back into a number.
            const { name, url } = names[index] ?? { name: '', url: '' }
            return { id: String(index), name, type: 'photo', source: answer instanceof File ? answer : url }
          })}
          {...(onRemove && { onDelete: (id) => onRemove(Number(id)) })}
        />
      </div>
    )
  return (
    <ul className="mb-2 flex flex-col gap-1.5">
      {names.map(({ name }, index) => (
        <li
          key={index}
          className={cx(
            'flex h-11 items-center gap-1 rounded-lg border border-dividerBorder px-1 text-sm',
            isLost(answers[index]!) && 'border-error border-dashed text-error',
          )}
        >
          <span className="flex min-w-0 flex-1">
            <Line answer={answers[index]!} />
          </span>
          {onRemove && (
            <IconButton size="small" aria-label={`${text('remove')} ${name}`} tooltip={false} onPress={() => onRemove(index)}>
              <CloseIcon fontSize="small" />
            </IconButton>
          )}
        </li>
      ))}
    </ul>
  )
}

/** What was sent before can be opened. */
const Line = ({ answer }: { answer: FileAnswer }) =>
  typeof answer === 'string' ? (
    <Files element={{ tag: '', type: FormFieldType.FILE }} rids={[answer]} />
  ) : (
    <span className="flex min-w-0 items-center gap-2.5 px-2">
      <DocumentIcon color={isLost(answer) ? 'error' : 'primary'} className="w-5.5 shrink-0" />
      <bdi className="truncate">{answer.name}</bdi>
    </span>
  )

/** Names and addresses of what was picked or sent. One whose message isn't here keeps its place without a name. */
function useNames(answers: readonly FileAnswer[]): { name: string; url: string }[] {
  // Only strings are rids. Picked and lost files have no message to look up and carry their names
  // themselves.
  const rids = answers.filter((answer) => typeof answer === 'string')
  const messages = useMessagesByRids(rids)
  return answers.map((answer) => {
    // The address stays empty for a new file, as Picked draws from the File itself.
    if (typeof answer !== 'string') return { name: answer.name, url: '' }
    // Messages follow the order of `rids`, not of `answers`: in [File, 'r1'] the string is at 1,
    // but its message is at 0.
    const content = messages?.[rids.indexOf(answer)]?.content
    return content && 'fileUrl' in content && 'fileName' in content
      ? { name: content.fileName, url: content.fileUrl }
      : { name: '…', url: '' }
  })
}
