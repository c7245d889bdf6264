/*
 * Turns a stored answer, which is a string, into what a reader sees, depending on the type of its
 * element. Most values become text or names directly. People and files are stored as lists of ids:
 * these are parsed, go through LongList, and are looked up by People and Files, which show
 * something in place of what isn't found. An empty answer reads as a dash.
 */
import { useIsFetching } from '@tanstack/react-query'
import { useIntl } from 'react-intl'
import { capital, localizeDigits, numberText } from '../../../app/texts'
import { personOfUser } from '../../groups/people-selection/selection'
import { PeerChip } from '../../kit/components/fields/PeoplePicker'
import { LongList } from '../../kit/components/LongList'
import { useUsers } from '../../kit/hooks/entities'
import { LongText } from '../../kit/text/LongText'
import { plainAnswer } from './answer-words'
import { CascadeNames } from './CascadeField'
import { DivisionNames } from './DivisionField'
import { FILE_TYPES, type FormElement, identifierOf, readRids, readUserIds, FormFieldType as T } from './element'
import { FormFileContent, FormMediaGrid, type MediaItem } from './media'
import { useMessagesByRids } from './place'

const NOTHING = '-'

/** An answer as it reads in a line: in summaries, tables and lists. */
export function AnswerText({
  element,
  value,
  number,
}: {
  element: FormElement
  value: string
  /**
   * Used for an IDENTIFIER element alone, whose text is made from this and not from `value`.
   */
  number?: number | string | null | undefined
}) {
  // Has to come before the test for an empty value, or an identifier would read as a dash whenever
  // `value` is empty.
  if (element.type === T.IDENTIFIER) return localizeDigits(identifierOf(element, number)) || NOTHING
  if (value === '') return NOTHING
  switch (element.type) {
    case T.PICKER_DATE:
    case T.PICKER_TIME:
      // An empty text must become a dash too, so `??` wouldn't do here.
      return plainAnswer(element, value) || NOTHING
    case T.SWITCH:
      return capital(plainAnswer(element, value))
    case T.EDITTEXT_NUMBER:
      // The bdi keeps the direction of the number apart from the text around it. A mobile number
      // goes through localizeDigits alone, any other through numberText.
      return (
        <bdi>
          <LongText text={value}>{element.ext?.isMobileValidation ? localizeDigits : (part) => numberText(part)}</LongText>
        </bdi>
      )
    case T.COUNTRY_DIVISION:
      return <DivisionNames value={value} />
    case T.CASCADE:
      return <CascadeNames element={element} value={value} />
    case T.USER:
      return <LongList items={readUserIds(value)}>{(ids) => <People ids={ids} />}</LongList>
    default:
      // File types are found by their list and not by a case. Without this test their raw ids
      // would be printed as text.
      if (FILE_TYPES.includes(element.type))
        return <LongList items={readRids(value)}>{(rids) => <Files element={element} rids={rids} />}</LongList>
      return (
        <bdi className="whitespace-pre-line [overflow-wrap:anywhere]">
          <LongText text={value} />
        </bdi>
      )
  }
}

/**
 * One notice stands for all who are missing: if three ids bring one user, there are one chip and
 * one notice.
 */
export function People({ ids }: { ids: readonly number[] }) {
  const users = useUsers({ ids })
  // Comes after the hook, which has to run on each render, also for an empty list.
  if (ids.length === 0) return NOTHING
  return (
    <span className="inline-flex flex-wrap gap-1.5">
      {users.map((user) => (
        <PeerChip key={user.id} peer={personOfUser(user)} />
      ))}
      {users.length < ids.length && <MissingUsers />}
    </span>
  )
}

/** Stands for people who are still being loaded, or can't be. */
export function MissingUsers() {
  const intl = useIntl()
  // Counts the requests for users in the whole app, not just for those missing here, so a load
  // elsewhere shows the loading text as well.
  const isLoading = useIsFetching({ queryKey: ['entity', 'user'] }) > 0
  return (
    <span className="px-1 text-typo-secondary text-xs leading-8">
      {intl.formatMessage({ id: `form.user.${isLoading ? 'loading' : 'error'}` })}
    </span>
  )
}

/** Photos and videos in squares, other files in lines. */
export function Files({ element, rids }: { element: FormElement; rids: readonly string[] }) {
  const messages = useMessagesByRids(rids)
  if (rids.length === 0) return NOTHING
  // Messages are matched to rids by position, so their order has to be the same. Content without
  // both keys counts as not found.
  const files = rids.map((rid, index) => {
    const content = messages?.[index]?.content
    return { rid, content: content && 'fileUrl' in content && 'fileReference' in content ? content : null }
  })
  if (element.type !== T.FILE) {
    const items = files.map(({ rid, content }): MediaItem => {
      // Every type but VIDEO is drawn as a photo here, FILE having been ruled out above. An item
      // without content keeps its square, with an empty name and source.
      const type = element.type === T.VIDEO ? 'video' : 'photo'
      return { id: rid, name: content?.fileName ?? '', type, source: content?.fileUrl ?? '' }
    })
    return (
      <span className="block w-full max-w-md">
        <FormMediaGrid items={items} />
      </span>
    )
  }
  return files.map(({ rid, content }) => (
    <FormFileContent
      key={rid}
      id={content?.fileReference.fileId ?? rid}
      accessHash={content?.fileReference.accessHash}
      name={content?.fileName ?? '…'}
      size={content?.fileSizeText ?? ''}
      url={content?.fileUrl ?? ''}
      extension={content?.fileExtension ?? null}
    />
  ))
}
