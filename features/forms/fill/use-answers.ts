import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { useLocation, useNavigate } from 'react-router'
import { tellDeleted, tellRefusal } from '../../../app/refusals'
import { equal } from '../../../app/state'
import { filledIn } from '../../../ui/elements/form/answer-words'
import {
  FILE_TYPES,
  type FieldValue,
  type FormElement,
  isRecord,
  NO_DEFAULT_VALUE_TYPES,
  parseStoredValue,
  readJson,
} from '../../../ui/elements/form/element'
import { type Answering, fatesIn } from '../../../ui/elements/form/fates'
import { renamed } from '../../../ui/elements/form/options'
import type { FormSettings } from '../definition'
import type { Submission } from '../forms'
import { askForFindings, codedAnswers, givenAnswer, readFindings } from './checks'
import { type Answers, loadDraft, loadRenamedDraft, offeredIn, offeredKey, saveDraft, seenKey } from './drafts'

const KEEP_AFTER = 500

/** Files that are still being read, by their form's draft: whoever looks something up elsewhere may be back before that is done. */
const coming = new Map<string, Promise<unknown>>()

/** Answers that the form was opened with, by code. They stand in the address, and are taken out of it. */
function useAddressAnswers(): { readonly current: Readonly<Record<string, unknown>> | null } {
  const { pathname, search } = useLocation()
  const navigate = useNavigate()
  const given = useRef<Record<string, unknown> | null>(null)
  useEffect(() => {
    const query = new URLSearchParams(search)
    const read = readJson(query.get('formValues'), {})
    // What comes later must not change a form that somebody is filling in.
    given.current ??= isRecord(read) ? read : {}
    if (!query.has('formValues')) return
    const category = query.get('category')
    void navigate(category === null ? pathname : `${pathname}?category=${encodeURIComponent(category)}`, { replace: true })
  }, [pathname, search, navigate])
  return given
}

function firstAnswers(elements: readonly FormElement[], draft: Answers, given: Record<string, unknown>): Answers {
  const first = elements.flatMap((element): [string, FieldValue][] => {
    const { tag, code, type, defaultValue } = element
    if (FILE_TYPES.includes(type)) return draft[tag] ? [[tag, draft[tag]]] : []
    if (NO_DEFAULT_VALUE_TYPES.includes(type)) return []
    const fromAddress = code === undefined ? undefined : given[code]
    if (fromAddress !== undefined && fromAddress !== null) return [[tag, givenAnswer(fromAddress, element)]]
    if (draft[tag] !== undefined) return [[tag, draft[tag]!]]
    return defaultValue ? [[tag, parseStoredValue(defaultValue, element)]] : []
  })
  return Object.fromEntries(first)
}

const storedAnswers = (elements: readonly FormElement[], { answers }: Submission): Answers => {
  const byTag = new Map(elements.map((element) => [element.tag, element]))
  return Object.fromEntries(
    answers.flatMap(({ tag, value }) => {
      const element = byTag.get(tag)
      return element ? [[tag, parseStoredValue(value, element)]] : []
    }),
  )
}

export interface Check {
  /** Whose address it is: the form's own, that of a page or of a field. Each takes back only its own errors. */
  from: string
  url: string
  headers: Readonly<Record<string, string>> | undefined
  /** The answer that was just given. */
  changed?: { tag: string; value: FieldValue }
}

/** Errors by whose address found them, then by field. */
type Refused = Readonly<Record<string, Readonly<Record<string, string>>>>

const allOf = (refused: Refused): Readonly<Record<string, string>> => Object.assign({}, ...Object.values(refused))
const without = (errors: Readonly<Record<string, string>>, tags: readonly string[]): Readonly<Record<string, string>> =>
  Object.fromEntries(Object.entries(errors).filter(([tag]) => !tags.includes(tag)))

const NONE: Answers = {}
const answersOf = ({ stored, given }: { stored: Answers; given: Answers | null }): Answers => ({ ...stored, ...given })

/** What the form has dropped while it was being filled in: fields that are gone, and those that it no longer shows to this person. */
function dropped(before: readonly FormElement[], now: readonly FormElement[], from: Answering, to: Answering): readonly FormElement[] {
  const [fateBefore, fateNow] = [fatesIn(before), fatesIn(now)]
  const byTag = new Map(now.map((element) => [element.tag, element]))
  return before.filter((element) => {
    const next = byTag.get(element.tag)
    return !next || (fateNow(next, to) === 'goes' && fateBefore(element, from) !== 'goes')
  })
}

/**
 * What has been filled in so far. It is kept while the form is closed, and checked where its author asks for that. Of a submission that
 * is being changed only what this person does is held here: the rest follows the submission, which others may be changing too.
 */
export function useAnswers({
  elements: defined,
  settings,
  isClosed = false,
  edited,
  draft: key,
}: {
  elements: readonly FormElement[]
  settings: FormSettings
  /** It takes nothing from this person now. */
  isClosed?: boolean
  edited: Submission | null
  draft: string
}) {
  const intl = useIntl()
  const fromAddress = useAddressAnswers()
  const [given, setGiven] = useState<Answers | null>(null)
  const [refused, setRefused] = useState<Refused>({})
  const [general, setGeneral] = useState<readonly string[]>([])
  const [changes, setChanges] = useState<Readonly<Record<string, Partial<FormElement>>>>({})
  const [checking, setChecking] = useState<'no' | 'now' | 'failed'>('no')
  const lastCheck = useRef<Check | null>(null)
  const asked = useRef(new Map<string, Check>())
  const checks = useRef(0)
  /** In a submission, what was answered before this person began to change it. Others may go on writing there. */
  const seen = useRef<Answers>({})
  const elements = defined.map((element) => (changes[element.tag] ? { ...element, ...changes[element.tag] } : element))
  const stored = useMemo(() => (edited ? storedAnswers(defined, edited) : NONE), [defined, edited])
  /** What stood there before this person did anything; null where nothing did. */
  const before = edited && { ...stored, ...seen.current }
  const now = useRef<{
    given: Answers | null
    stored: Answers
    before: Answers | null
    elements: readonly FormElement[]
    refused: Refused
  }>(null!)
  now.current = { given, stored, before, elements, refused }

  /** True when nothing was found wrong. Rejects when the address doesn't answer. */
  const callValidationWebhook = useCallback(
    async (check: Check): Promise<boolean> => {
      lastCheck.current = check
      asked.current.set(check.from, check)
      const mine = ++checks.current
      setChecking('now')
      try {
        const before = { ...answersOf(now.current), ...(check.changed && { [check.changed.tag]: check.changed.value }) }
        const answer = await askForFindings(check.url, check.headers, codedAnswers(now.current.elements, before))
        // A later check has seen more than this one.
        if (mine !== checks.current) return false
        const invalid = intl.formatMessage({ id: 'formValidation.invalid' })
        const present = answersOf(now.current)
        const found = readFindings(answer, now.current.elements, present, invalid)
        // What somebody has gone on typing meanwhile is newer than what was asked about.
        const isNewer = (tag: string) => tag !== check.changed?.tag && !equal(present[tag] ?? null, before[tag] ?? null)
        const answers = Object.fromEntries(Object.entries(found.answers).filter(([tag]) => !isNewer(tag)))
        now.current.given = { ...now.current.given, ...answers }
        setGiven((held) => ({ ...held, ...answers }))
        const others = Object.entries(now.current.refused).map(([from, errors]) => [from, without(errors, found.cleared)])
        now.current.refused = { ...Object.fromEntries(others), [check.from]: found.errors }
        setRefused(now.current.refused)
        setChanges((held) => {
          const next = { ...held }
          for (const [tag, change] of Object.entries(found.elements)) next[tag] = { ...next[tag], ...change }
          return next
        })
        setGeneral(found.general)
        setChecking('no')
        return found.isValid
      } catch (error) {
        if (mine === checks.current) setChecking('failed')
        throw error
      }
    },
    [intl],
  )

  /** Asks everybody again who refused one of these fields: the cause may lie in another one, and be mended. True when nobody does now. */
  const askAgain = async (tags: readonly string[]): Promise<boolean> => {
    const isRefused = (errors: Readonly<Record<string, string>>) => tags.some((tag) => errors[tag])
    for (const [from, errors] of Object.entries(now.current.refused)) {
      const { changed: _, ...check } = asked.current.get(from)!
      if (isRefused(errors)) await callValidationWebhook(check)
    }
    return !Object.values(now.current.refused).some(isRefused)
  }

  const begin = async () => {
    const { validationUrl, validationHeaders } = settings
    setRefused({})
    setGeneral([])
    setChanges({})
    await coming.get(key)
    const draft = await loadRenamedDraft(key, defined)
    let first: Answers = {}
    seen.current = (edited && (await loadDraft(seenKey(key)))) || {}
    if (edited) first = draft ?? {}
    // Such an address gives the first answers itself.
    else if (!validationUrl) first = firstAnswers(defined, draft ?? {}, fromAddress.current ?? {})
    setGiven(first)
    // The check must not see what was sent just now.
    now.current = { ...now.current, given: first, elements: defined, refused: {} }
    if (validationUrl) await callValidationWebhook({ from: 'form', url: validationUrl, headers: validationHeaders }).catch(() => {})
  }

  const begun = useRef<unknown>(null)
  useEffect(() => {
    // Anew for another form, but not for a change of its settings while somebody fills it in.
    if (begun.current === key) return
    begun.current = key
    void begin()
  })

  // The form may be designed anew while it is open. What was filled in stays, and what was written in a field that is gone is shown once
  // more; fields that are new begin as in a new form.
  const known = useRef({ defined, url: settings.validationUrl })
  useEffect(() => {
    const before = known.current
    const { validationUrl: url, validationHeaders: headers } = settings
    known.current = { defined, url }
    const { given } = now.current
    if (!given || (before.defined === defined && before.url === url)) return
    const next = renamed(given, before.defined, defined)
    const { stored, before: first } = now.current
    const answering = (given: Answers): Answering => ({ answers: answersOf({ stored, given }), before: first, isForeign: false })
    tellDeleted(filledIn(dropped(before.defined, defined, answering(given), answering(next)), given))
    now.current.given = next
    setGiven((held) => held && renamed(held, before.defined, defined))
    setChanges({})
    setGeneral([])
    if (url) return void callValidationWebhook({ from: 'form', url, headers }).catch(() => {})
    setChecking('no')
    const added = defined.filter(({ tag }) => !before.defined.some((element) => element.tag === tag))
    if (!edited) setGiven((held) => ({ ...firstAnswers(added, {}, {}), ...held }))
  }, [defined, settings, edited, callValidationWebhook])

  // The form is out of sight then, with all that is in it.
  useEffect(() => {
    const words = isClosed && filledIn(now.current.elements, now.current.given ?? {})
    if (words) tellRefusal({ textId: 'form.errors.general.disabled', words })
  }, [isClosed])

  const isPatch = edited !== null
  const due = useRef<ReturnType<typeof setTimeout>>(undefined)
  const letGo = () => {
    clearTimeout(due.current)
    due.current = undefined
  }
  const keepNow = () => {
    if (due.current === undefined) return
    letGo()
    const { given } = now.current
    if (!given) return
    void saveDraft(key, given, isPatch)
    void saveDraft(offeredKey(key), offeredIn(now.current.elements, given), isPatch)
    if (isPatch) void saveDraft(seenKey(key), seen.current, isPatch)
  }
  const keep = useRef(keepNow)
  keep.current = keepNow
  const isLeft = useRef(false)
  useEffect(() => {
    isLeft.current = false
    const leave = () => keep.current()
    window.addEventListener('pagehide', leave)
    return () => {
      window.removeEventListener('pagehide', leave)
      keep.current()
      isLeft.current = true
    }
  }, [])

  return {
    elements,
    answers: given && answersOf({ stored, given }),
    before,
    errors: allOf(refused),
    /** What stands now, also when a check has changed it since the last drawing. */
    latest: () => ({
      answers: answersOf(now.current),
      before: now.current.before,
      given: now.current.given ?? {},
      seen: seen.current,
      errors: allOf(now.current.refused),
    }),
    general,
    checking,
    callValidationWebhook,
    askAgain,
    retry: () => lastCheck.current && callValidationWebhook(lastCheck.current).catch(() => {}),
    begin,
    keepComing(work: unknown) {
      const all: Promise<void> = Promise.allSettled([coming.get(key), work]).then(() => {
        if (coming.get(key) === all) coming.delete(key)
      })
      coming.set(key, all)
    },
    /** Whoever sends the answers looks after them from then on. */
    letGo,
    set(tag: string, value: FieldValue) {
      clearTimeout(due.current)
      due.current = setTimeout(() => keep.current(), KEEP_AFTER)
      if (isPatch) {
        const before = now.current.stored[tag] ?? null
        const { [tag]: first = before, ...others } = seen.current
        seen.current = equal(value, before) ? others : { ...others, [tag]: first }
      }
      const answered = (held: Answers | null): Answers => {
        const next = { ...held, [tag]: value }
        // Put back to what it was, it is nobody's change.
        if (isPatch && equal(value || null, now.current.stored[tag] || null)) delete next[tag]
        return next
      }
      setGiven(answered)
      // Whoever leaves in this moment keeps what is never drawn.
      now.current.given = answered(now.current.given)
      // A file that was still being copied.
      if (isLeft.current) keep.current()
      setRefused((held) => Object.fromEntries(Object.entries(held).map(([from, errors]) => [from, without(errors, [tag])])))
    },
  }
}
