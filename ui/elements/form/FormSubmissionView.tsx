/*
 * Draws a filled form for reading, with nothing to edit. The stored answers are put in a map by
 * tag, the elements are narrowed to those this reader may see and split among the pages, and each
 * one is passed to `Answer` with its text. `Answer` then chooses by type: headings, notes and
 * guides stand alone without an answer, while the others get their title with a table, a map, a
 * message or a plain `AnswerText` below it.
 */
import { Suspense } from 'react'
import { useIntl } from 'react-intl'
import { asRead } from '../../../api/direction'
import { capital, localizeDigits } from '../../../app/texts'
import { MessageText } from '../../conversation/text/MessageText'
import { lazyUnit } from '../../kit/lazy-unit'
import { EmojiText } from '../../kit/text/EmojiText'
import { placeFromText } from '../map/place'
import { AnswerText } from './AnswerText'
import { type Cell, elementsFor, type FormElement, readElements, readRows, SPEAKING_TYPES, FormFieldType as T } from './element'
import { Note } from './FormField'
import { Guide } from './media'
import { TableView } from './TableField'

/**
 * The module is wrapped because `MapView` is a named export, while the lazy loader is given an
 * object with a `default`.
 */
const MapView = lazyUnit(async () => ({ default: (await import('../map/MapView')).MapView }))

const WRITTEN: readonly number[] = [T.EDITTEXT_TEXT_SINGLELINE, T.EDITTEXT_TEXT_MULTILINE, T.QRCODE]

export interface SubmissionViewProps {
  elements: readonly FormElement[]
  answers: readonly Cell[]
  number?: number | string | null
  /** None for a form that is one page. */
  pages?: readonly { tag: string; title?: string }[]
  /** Administrators also see what only they fill in. */
  isAdmin: boolean
}

/** A filled form to read, page by page. */
export function FormSubmissionView({ elements, answers, number, pages = [], isAdmin }: SubmissionViewProps) {
  const intl = useIntl()
  // Answers are matched by tag, so their order doesn't matter. Should a tag occur twice, the later
  // answer wins.
  const values = new Map(answers.map(({ tag, value }) => [tag, value]))
  const shown = elementsFor(elements, isAdmin)
  // With pages, an element appears only under the page whose tag it carries; one that names no
  // listed page isn't drawn. Without pages everything forms a single part. Parts left empty are
  // skipped below, but page numbers still count them: if the first of three pages is empty, the
  // next untitled one is still numbered 2.
  const parts = pages.length > 0 ? pages.map((page) => shown.filter(({ pageTag }) => pageTag === page.tag)) : [shown]
  return (
    <div className="flex flex-col gap-6" data-testid="submission-view">
      {parts.map(
        (part, index) =>
          part.length > 0 && (
            <section key={pages[index]?.tag ?? ''} className="flex flex-col gap-5">
              {pages.length > 1 && (
                <h3 className="w-fit rounded-full bg-background-backgroundLight px-3 py-1 text-typo-secondary text-xs">
                  {pages[index]!.title ||
                    capital(intl.formatMessage({ id: 'modals.formSubmission.page' }, { value: localizeDigits(index + 1) }))}
                </h3>
              )}
              {part.map((element) => (
                <Answer key={element.tag} element={element} value={values.get(element.tag) ?? ''} number={number} />
              ))}
            </section>
          ),
      )}
    </div>
  )
}

function Answer({ element, value, number }: { element: FormElement; value: string; number?: number | string | null | undefined }) {
  const { type, title = '', ext } = element
  if (type === T.HEADER)
    return (
      <h4 className="border-dividerBorder border-t pt-4 font-bold text-base text-typo-primary first:border-t-0 first:pt-0">
        <bdi>
          <EmojiText text={title} />
        </bdi>
      </h4>
    )
  if (type === T.NOTE) return <Note text={title} color={element.color} />
  if (SPEAKING_TYPES.includes(type)) return <Guide content={ext?.photoContent ?? ext?.videoContent} isVideo={type === T.VIDEO_GUIDE} />
  if (type === T.COMPUTATION) return null
  // Null for other types and for a location whose text can't be read as a place. Such an answer
  // falls through to `AnswerText` below instead of a map.
  const place = type === T.LOCATION ? placeFromText(value) : null
  return (
    <div className="flex flex-col gap-1" data-testid={`answer-${element.tag}`}>
      <div className="text-typo-secondary text-xs leading-5">
        <bdi>{asRead(title)}</bdi>
      </div>
      <div className="select-text text-sm text-typo-primary leading-6">
        {type === T.TABLE ? (
          <TableView columns={readElements(element.schema)} rows={readRows(value)} />
        ) : place ? (
          <Suspense>
            <MapView place={place} className="h-60 w-full rounded-xl" />
          </Suspense>
        ) : WRITTEN.includes(type) && value ? (
          // Below its question, whatever language it is in.
          <MessageText text={value} className="w-fit max-w-full" />
        ) : (
          <AnswerText element={element} value={value} number={number} />
        )}
      </div>
    </div>
  )
}
