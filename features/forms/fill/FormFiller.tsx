/*
 * Shows a form one page at a time, collects the answers and sends them as a new submission or as
 * changes to an existing one. Values and errors live in useAnswers; each render derives from them
 * which elements are visible, which pages remain and what is unfit. Pressing the main button leads
 * to `next`, which checks the page, asks the validation addresses, and then turns the page or
 * calls `send`. Handlers that outlive a render reach the current closures through refs, and after
 * an await they read `form.latest()` instead of the rendered values.
 */
import { memo, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsGroup } from '../../../api'
import { isByAdmins } from '../../../api/form-answers'
import { FileTooLarge } from '../../../app/chat/upload'
import type { FormPlace } from '../../../app/features/answer-files'
import { Refusal } from '../../../app/features/judge'
import { ask } from '../../../app/modals'
import { tell } from '../../../app/notices'
import type { UiPeer } from '../../../app/peers/peer'
import { localizeDigits } from '../../../app/texts'
import { FormSkeleton } from '../../../ui/conversation/page/FeatureSkeleton'
import { type FieldValue, type FormElement, SPEAKING_TYPES, typesFor } from '../../../ui/elements/form/element'
import { FormField, type FormFieldProps } from '../../../ui/elements/form/FormField'
import { fatesIn, isVisible } from '../../../ui/elements/form/fates'
import { FormPlaceContext, holdingFiles } from '../../../ui/elements/form/place'
import { problemOf } from '../../../ui/elements/form/rules'
import { useName } from '../../../ui/elements/use-name'
import { Button } from '../../../ui/kit/components/Button'
import { cx } from '../../../ui/kit/components/cx'
import { EmptyScreen } from '../../../ui/kit/components/EmptyScreen'
import { DialogContext } from '../../../ui/kit/components/fields/draft'
import { HALF } from '../../../ui/kit/components/fields/PartsField'
import { ReadingContext, useReading } from '../../../ui/kit/components/fields/reading'
import { Spinner } from '../../../ui/kit/components/Spinner'
import { useIsTouch } from '../../../ui/kit/hooks/layout'
import { useSecondPress } from '../../../ui/kit/hooks/second-press'
import type { FormDefinition, FormSettings } from '../definition'
import { disableEditMode, goOnIn } from '../editing'
import type { Submission } from '../forms'
import { Sender } from '../submissions/Sender'
import { useAbove } from './above'
import { draftKey, removeDraft } from './drafts'
import type { Sent } from './FormSubmissionSuccessModal'
import { elementsOf, shownPages } from './pages'
import { addOrUpdateSubmission, useIsSending } from './sending'
import { useAnswers } from './use-answers'

/** Types that tell the form's checking address of every change. Typed texts wait for the end of the page. */
const CHECKED_AT_ONCE = typesFor('checked')

export interface FillerProps {
  peer: UiPeer
  group: JsGroup
  /**
   * An administrator may open a disabled form, isn't held to the submission limit, and sees the
   * elements that administrators fill in when changing a submission.
   */
  isAdmin: boolean
  definition: FormDefinition
  settings: FormSettings
  submissions: readonly Submission[]
  /** The submission to change; null for a new one. */
  edited: Submission | null
  /**
   * Called once a submission has gone through, but not when the outcome is 'undone'.
   */
  onSent: (sent: Sent) => void
}

/** A form to fill in, page by page. */
export function FormFiller({ peer, group, isAdmin, definition, settings, submissions, edited, onSent }: FillerProps) {
  const text = useName()
  const isTouch = useIsTouch()
  // An administrator still sees a disabled form, but gets its buttons only while changing a
  // submission.
  const isClosed = settings.disabled && !isAdmin
  // The draft is named by the rid of the edited submission, not by the `rid` state below: for a
  // new form that one is random on each mount, and a draft kept under it would not be found again.
  const form = useAnswers({ elements: definition.elements, settings, isClosed, edited, draft: draftKey(peer.key, edited?.rid) })
  const above = useAbove(draftKey(peer.key, edited?.rid))
  const { elements, answers, errors } = form
  const fateOf = useMemo(() => fatesIn(definition.elements), [definition])
  const isSending = useIsSending(group.id)
  // A new submission has its id before it is sent, because the fields' place already refers to it.
  // The initializer runs once per mount, so a different `edited` needs a fresh mount to be sent
  // under its own id.
  const [rid, setRid] = useState(() => edited?.rid ?? Api.createRandomId())
  // Null matches no page and so means the first one.
  const [pageTag, setPageTag] = useState<string | null>(null)
  // Stays false until somebody moves between pages, so that a form just opened doesn't take the
  // focus.
  const [hasTurned, setTurned] = useState(false)
  // Lets the fields show their errors only after an attempt to go on has failed.
  const [isTried, setTried] = useState(false)
  // What fields report about themselves through `onLack`, by tag. It blocks a page even if the
  // stored answer alone has no problem.
  const [lacking, setLacking] = useState<Readonly<Record<string, boolean>>>({})
  const area = useRef<HTMLDivElement>(null)
  // Filled in anew on each render, further down. `answer` can thus stay the same function for
  // good, which the memoized Field needs, and still work with current state.
  const change = useRef<(element: FormElement, value: FieldValue) => void>(() => {})
  const latestNext = useRef(async () => {})
  const reading = useReading(() => void latestNext.current(), form.keepComing)
  const answer = useCallback((element: FormElement, value: FieldValue) => change.current(element, value), [])
  // Returning the same object when nothing differs keeps React from drawing again. A first report
  // of false changes nothing either, since a missing tag counts as false.
  const noteLack = useCallback(
    (tag: string, isLacking: boolean) => setLacking((held) => (Boolean(held[tag]) === isLacking ? held : { ...held, [tag]: isLacking })),
    [],
  )
  const isSecondPress = useSecondPress()
  const senderId = edited?.senderId ?? Api.getUid()
  const isForeign = senderId !== Api.getUid()
  // A context value that was new on each render would redraw its readers in spite of the memo
  // around Field.
  const place = useMemo((): FormPlace => ({ peer, submissionId: rid, senderId, isForeign }), [peer, rid, senderId, isForeign])

  // Left on "Next", which may have become "Send", a second Enter would send a page that nobody has read.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when the page is turned
  useEffect(() => {
    const now = area.current
    // A field that took the focus by itself keeps it. On touch, or on a page without inputs, the
    // scroll area gets it instead, which opens no keyboard.
    if (!hasTurned || !now || now.contains(document.activeElement)) return
    const first = isTouch
      ? null
      : now.querySelector<HTMLElement>('[data-element] :is(input:not([type=file]), textarea, button:not(li *, td *))')
    ;(first ?? now).focus()
  }, [pageTag])

  // Both early returns stand below the last hook, since React needs the same hooks to run on each
  // render.
  if (isClosed) return <EmptyScreen className="h-full" title={text('form.errors.general.disabled')} />
  if (!answers) return <FormSkeleton />

  // What administrators fill in comes after the form was sent, unless they are asked for it at once.
  const isForMe = (element: FormElement) => !isByAdmins(element) || (isAdmin && (edited !== null || element.readOnlyForNonAdmins === true))
  const answering = { answers, before: form.before, isForeign }
  // Recomputed from the current answers, so an answer can make elements, and with them pages,
  // appear or vanish while somebody fills in.
  const shown = elements.filter((element) => isForMe(element) && isVisible(fateOf(element, answering)))
  const pages = shownPages(definition.pages, shown)
  // A page that has vanished gives -1, which becomes 0: the filler falls back to the first page
  // instead of an index that doesn't exist.
  const at = Math.max(
    0,
    pages.findIndex((page) => page?.tag === pageTag),
  )
  const page = pages[at]!
  const fields = elementsOf(page, shown)
  const isLast = at === pages.length - 1

  const own = submissions.filter(({ senderId }) => senderId === Api.getUid()).length
  const limit = settings.submissionLimit
  // With a limit of 2, a member with one submission may send another; with two he may not.
  // Changing an existing one is possible at any count.
  const isFull = !edited && !isAdmin && limit > 0 && own >= limit

  // `now` lets `send` judge by the latest answers instead of the rendered ones. An element that
  // isn't asked at present can't block, and a missing answer is judged as null.
  const isUnfit = (element: FormElement, now = answering) =>
    // Nobody can mend what may only be read.
    !element.readOnly &&
    fateOf(element, now) === 'asked' &&
    (lacking[element.tag] === true || problemOf(element, now.answers[element.tag] ?? null) !== null)
  // Errors held in `errors` count here beside the local checks; `next` leaves them out of its
  // first look, so that the addresses are asked again.
  const isWrong = (element: FormElement) => Boolean(errors[element.tag]) || isUnfit(element)

  // An index outside the pages gives null and thus the first page.
  const goTo = (next: number) => {
    setTurned(true)
    setPageTag(pages[next]?.tag ?? null)
    area.current?.scrollTo({ top: 0 })
  }
  /** Shows what is wrong, and puts the keyboard where it can be mended. */
  const complain = (wrong: FormElement) => {
    setTried(true)
    setPageTag(wrong.pageTag ?? null)
    // The element may be on a page that isn't drawn yet, so the search waits for the next frame.
    // That also puts this focus after the one set on turning the page.
    requestAnimationFrame(() => {
      const field = area.current?.querySelector<HTMLElement>(`[data-element="${CSS.escape(wrong.tag)}"]`)
      // The focus below is set with `preventScroll`, since a jump to the field would cut off this
      // smooth scrolling.
      field?.scrollIntoView({ block: 'center', behavior: 'smooth' })
      // Not what removes a file or a row.
      field?.querySelector<HTMLElement>('input:not([type=file]), textarea, button:not(li *, td *)')?.focus({ preventScroll: true })
    })
  }
  const send = async () => {
    // Checks were awaited since the render that made this closure, and answers may have changed
    // meanwhile. These names hide the rendered ones on purpose of the same reason.
    const { answers, before, given, seen, errors } = form.latest()
    const now = { answers, before, isForeign }
    // Looks through the elements of all pages, not only the last: an answer given on page 3 can
    // make a question on page 1 asked. An error on an element that is no longer visible doesn't
    // count.
    const wrong = elements.find(
      (element) => isForMe(element) && ((errors[element.tag] && isVisible(fateOf(element, now))) || isUnfit(element, now)),
    )
    if (wrong) return complain(wrong)
    form.letGo()
    let outcome: Awaited<ReturnType<typeof addOrUpdateSubmission>>
    try {
      // What others have answered, and isn't shown to this person, isn't his to take away.
      const isKept = (element: FormElement) => fateOf(element, now) !== 'goes' || (edited !== null && !isForMe(element))
      // Example for `isKept`: a member corrects a submission in which an administrator has filled
      // in a field. The field isn't for him, so it is kept even if its fate is 'goes'. In a new
      // submission only the fate decides.
      outcome = await addOrUpdateSubmission({ peer, rid, elements, isKept, given, seen, edited })
    } catch (error) {
      console.error('The form was not sent', error)
      // The reason of a refusal was told already, with what was written.
      if (!(error instanceof Refusal)) tell(error instanceof FileTooLarge ? 'file.tooLarge' : 'message.notSent')
      // Neither the rid nor the edit mode has changed, so another press tries the same submission
      // again under the same id.
      return
    }
    // Only after success, as this also forgets the stored rid by which an edit is resumed after a
    // reload. It hands out the list once and deletes it, so the result is kept for the lines
    // below.
    const list = edited ? disableEditMode(group.id) : undefined
    if (outcome === 'undone') goOnIn(group.id, list)
    else onSent({ rid, isUpdate: edited !== null, hasArrived: outcome === 'sent', list })
    if (edited) return
    // The next submission needs an id of its own; with the old one it would be taken for the one
    // just sent.
    setRid(Api.createRandomId())
    setTried(false)
    setLacking({})
    goTo(0)
    // Must follow `goTo`, which sets it to true. The emptied form then begins like a newly opened
    // one, without taking the focus.
    setTurned(false)
    await form.begin()
  }
  const cancel = async () => {
    // Asks only if something was given; otherwise there is nothing to lose.
    if (Object.keys(form.latest().given).length > 0 && !(await ask('modals.editProfile.discard'))) return
    form.letGo()
    // A draft left behind could bring the discarded answers back when the same submission is
    // opened for changing again.
    void removeDraft(draftKey(peer.key, edited?.rid))
    goOnIn(group.id, disableEditMode(group.id))
  }
  const next = async () => {
    if (isSecondPress()) return
    // Somebody who isn't a member only leafs through, without any checks. The button is hidden
    // from him on the last page, so there is a next one.
    if (!group.isMember) return goTo(at + 1)
    // A half-filled field is known by a mark in the DOM, so it is looked up there and traced to
    // its element by `data-element`. It stops the page even when `isUnfit` finds nothing.
    const half = area.current?.querySelector(`[${HALF}]`)?.closest<HTMLElement>('[data-element]')
    const unfit = fields.find((element) => isUnfit(element) || element.tag === half?.dataset.element)
    if (unfit) return complain(unfit)
    // What others refused doesn't keep anybody from asking them once more.
    try {
      // The page's address comes first; the fields' own are asked again only if it agrees or there
      // is none.
      const { tag, validationUrl: url, validationHeaders: headers } = page ?? {}
      const isValid = !url || (await form.callValidationWebhook({ from: `page ${tag}`, url, headers }))
      if (!isValid || !(await form.askAgain(fields.map((field) => field.tag)))) {
        // Read after the calls, because the rendered errors are older than their answers. Fields
        // of this page go before others: if only one on page 1 was refused, `complain` turns back
        // to it.
        const { errors } = form.latest()
        // It may be about an earlier page.
        const refused = [...fields, ...shown].find((field) => errors[field.tag])
        // When no visible field has an error, the page stays as it is, and only the marks for a
        // failed attempt are switched on.
        return refused ? complain(refused) : setTried(true)
      }
    } catch {
      // The cover over the form says so.
      return
    }
    if (isLast) return send()
    // Otherwise the next page would open with its empty fields already marked as wrong.
    setTried(false)
    goTo(at + 1)
  }
  // The same `value` goes into the answers and to the checking address, so both see files in the
  // same form. Types outside CHECKED_AT_ONCE are first asked about in `next`.
  change.current = (element, answer) => {
    const value = holdingFiles(element, answer)
    form.set(element.tag, value)
    const { validationUrl, validationHeaders, tag, type } = element
    if (!validationUrl || !CHECKED_AT_ONCE.includes(type)) return
    void form.callValidationWebhook({ from: tag, url: validationUrl, headers: validationHeaders, changed: { tag, value } }).catch(() => {})
  }
  latestNext.current = next
  // Skips elements that only speak and those that can't be changed. If none is left, no field
  // focuses itself and the effect above takes over.
  const firstInput = fields.find(({ type, readOnly }) => !SPEAKING_TYPES.includes(type) && !readOnly)

  return (
    <FormPlaceContext value={place}>
      <div className="relative flex h-full flex-col bg-background-backgroundLight" data-testid="form-filler">
        <div ref={area} tabIndex={-1} className="min-h-0 flex-1 overflow-y-auto outline-none">
          {/* On a phone the button to unread comments hangs over its beginning. */}
          <div className="mx-auto my-0 w-full max-w-2xl bg-background-backgroundPaper px-5 pt-8 pb-4 tablet:my-5 tablet:rounded-2xl tablet:px-8 tablet:pt-6 tablet:shadow-1">
            {/* Whoever comes back to it later would take it for a form of their own. */}
            {edited && <Sender submission={edited} />}
            {form.general.length > 0 && (
              <ul
                role="alert"
                className="mb-5 rounded-lg bg-[color-mix(in_oklab,var(--color-error)_10%,transparent)] px-4 py-3 text-error text-sm leading-6"
              >
                {form.general.map((line) => (
                  <li key={line}>{line}</li>
                ))}
              </ul>
            )}
            <ReadingContext value={reading}>
              <DialogContext value={above}>
                <div className="flex flex-col gap-1" key={`${rid} ${page?.tag}`}>
                  {fields.map((element) => (
                    <Field
                      key={element.tag}
                      element={element}
                      value={answers[element.tag] ?? null}
                      onAnswer={answer}
                      error={errors[element.tag]}
                      showError={isTried}
                      isAsked={fateOf(element, answering) === 'asked'}
                      disabled={isSending || !group.isMember}
                      // Whoever turns the page goes on filling in. At the beginning, and on a phone, one reads first.
                      autoFocus={hasTurned && !isTouch && element === firstInput}
                      submissionNumber={edited?.number}
                      onLacking={noteLack}
                    />
                  ))}
                </div>
              </DialogContext>
            </ReadingContext>
            {(isFull || (settings.disabled && !edited)) && (
              <p className="mt-2 rounded-lg bg-background-backgroundLight px-4 py-3 text-sm text-typo-secondary" data-testid="form-limit">
                {text(`form.errors.general.${isFull ? 'formSubmissionLimitReached' : 'disabled'}`)}
              </p>
            )}
          </div>
        </div>
        {/* A closed form takes nothing new; what was sent can still be completed. */}
        {(!settings.disabled || edited) && (group.isMember || pages.length > 1) && (
          <div className="border-dividerBorder border-t bg-background-backgroundPaper">
            {isTried && fields.some(isWrong) && (
              <p
                role="alert"
                className="mx-auto -mb-2 w-full max-w-2xl px-5 pt-2.5 text-error text-xs tablet:px-8"
                data-testid="form-hasErrors"
              >
                {text('form.submissionValidation')}
              </p>
            )}
            <div className="mx-auto flex min-h-16 w-full max-w-2xl items-center gap-2 px-5 tablet:px-8">
              {edited && (
                <Button color="secondary" disabled={isSending} onPress={() => void cancel()} data-testid="form-cancelEdit">
                  {text('form.cancelEdit')}
                </Button>
              )}
              {pages.length > 1 && (
                <>
                  <Button disabled={at === 0 || isSending} onPress={() => goTo(at - 1)} data-testid="form-previous">
                    {text('modals.formFields.pagination.prev')}
                  </Button>
                  <span className="text-sm text-typo-secondary tabular-nums" data-testid="form-page">
                    {localizeDigits(`${at + 1} / ${pages.length}`)}
                  </span>
                </>
              )}
              <span className="flex-1" />
              {/* Whoever was put out can read what he has filled in, and send nothing. */}
              {(group.isMember || !isLast) && (
                <Button
                  {...(group.isMember && { variant: 'contained' })}
                  isBusy={isSending || reading.isAwaited}
                  disabled={form.checking === 'now' || (isLast && isFull)}
                  onPress={() => reading.save()}
                  className="min-w-24"
                  data-testid="form-next"
                >
                  {text(isLast ? 'button.send' : 'modals.formFields.pagination.next')}
                </Button>
              )}
            </div>
          </div>
        )}
        {form.checking !== 'no' && <CheckCover hasFailed={form.checking === 'failed'} onRetry={form.retry} />}
      </div>
    </FormPlaceContext>
  )
}

/** A form may have hundreds: only the one that changes is drawn again. */
const Field = memo(function Field({
  element,
  onAnswer,
  onLacking,
  ...props
}: Omit<FormFieldProps, 'onChange' | 'onLack'> & {
  /**
   * Takes the element as an argument, so that one unchanging function serves the whole form. A
   * closure per field made by the parent would defeat the memo.
   */
  onAnswer: (element: FormElement, value: FieldValue) => void
  onLacking: (tag: string, isLacking: boolean) => void
}) {
  // `data-element` is what `complain` and `next` search for; without it a wrong field could be
  // neither found nor focused.
  return (
    <div
      data-element={element.tag}
      className={cx(isByAdmins(element) && '-mx-3 rounded-xl bg-[color-mix(in_oklab,var(--color-success)_9%,transparent)] px-3 pt-3')}
    >
      <FormField
        {...props}
        element={element}
        onChange={(value) => onAnswer(element, value)}
        onLack={(isLacking) => onLacking(element.tag, isLacking)}
      />
    </div>
  )
})

/** Lies over the form while its author's address looks at the answers. */
function CheckCover({ hasFailed, onRetry }: { hasFailed: boolean; onRetry: () => void }) {
  const intl = useIntl()
  // The fade waits 300 ms, so a quick answer passes without a flash. While the check runs the
  // cover takes presses from the start, even before it can be seen.
  return (
    <div
      className={cx(
        'absolute inset-0 z-1 flex items-center justify-center animate-[fade-in_200ms_300ms_both]',
        // Without an answer the form can still be changed; only the next step waits.
        hasFailed ? 'pointer-events-none' : 'bg-background-backgroundPaper/60',
      )}
    >
      {hasFailed ? (
        <div
          role="alert"
          className="pointer-events-auto flex items-center gap-3 rounded-xl bg-background-backgroundPaper py-3 ps-5 pe-3 text-error text-sm shadow-8"
        >
          {intl.formatMessage({ id: 'formValidation.validationApiError' })}
          <Button variant="tonal" onPress={onRetry}>
            {intl.formatMessage({ id: 'button.retry' })}
          </Button>
        </div>
      ) : (
        <Spinner className="size-8 text-primary" />
      )}
    </div>
  )
}
