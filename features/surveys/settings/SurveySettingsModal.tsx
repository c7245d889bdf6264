/*
 * Edits a whole survey as one draft that is shared by four tabs. What is stored comes from the
 * group, edits are laid over it by useChanges, and pictures that were just picked wait beside it
 * as files. On saving, the dates are checked first, then people are asked about consequences for
 * participants, then pictures are sent, and last the changes are written. A failure or a refusal
 * on the way keeps the later steps from happening.
 */
import { useMemo, useState } from 'react'
import { useIntl } from 'react-intl'
import { serviceNow } from '../../../app/account/service-time'
import { sendAnswerFile } from '../../../app/features/answer-files'
import { readFeature } from '../../../app/features/group-items'
import { whenUpToDate } from '../../../app/history/up-to-date'
import { ask } from '../../../app/modals'
import { useGroup } from '../../../app/peers/live'
import { groupPeer } from '../../../app/peers/peer'
import { rewordedIn } from '../../../ui/elements/form/choices'
import { FormPlaceContext } from '../../../ui/elements/form/place'
import { useChanges } from '../../../ui/elements/use-changes'
import { useSaving } from '../../../ui/elements/use-saving'
import { Button } from '../../../ui/kit/components/Button'
import { SwitchField } from '../../../ui/kit/components/fields/choices'
import { DateField } from '../../../ui/kit/components/fields/DateField'
import { useKept } from '../../../ui/kit/components/fields/draft'
import { CountField } from '../../../ui/kit/components/fields/NumberField'
import { DurationField } from '../../../ui/kit/components/fields/TimeField'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { Tabs } from '../../../ui/kit/components/Tabs'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { SURVEY, type Survey, type SurveyPage, saveSurvey, useSurveySchema } from '../definition'
import { countEnded, readAnswers, type Sheet } from '../sheets'
import { PageEditor } from './PageEditor'
import { QuestionsEditor } from './QuestionsEditor'

/**
 * duration_limit is in minutes, its field in milliseconds: 90 is shown as 5,400,000 and divided
 * again on change. A cleared field gives 0, which means no limit.
 */
const MINUTE = 60_000

/** A page while it is edited: its picture may be one that was picked just now. */
export interface PageDraft extends SurveyPage {
  /**
   * Sent only when the survey is saved. Its id then becomes the f_id of the page.
   */
  file?: File
}

type PageName = 'start_page' | 'finish_page'

/** Where a survey is made: its questions, the pages around them, and its rules. Everything is saved together. */
export default function SurveySettingsModal({ isOpen, onClose, gid, isNew = false }: DialogProps<'surveySettings'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const group = useGroup(gid)
  // Kept the same between renders, since whatever reads the context would render again with each
  // new object.
  const place = useMemo(() => ({ peer: groupPeer(gid) }), [gid])
  const stored = useSurveySchema(group)
  // `changes` lists the edits as pairs of before and after, which is how saveSurvey takes them. It
  // can so apply them to a survey that others have changed meanwhile.
  const { value: fields, change, changes, hasChanges } = useChanges(stored, SURVEY)
  // `seen` is the value that the edit started from. It is the present one unless the caller knows
  // better, as the questions do when their editor was opened on an older list.
  const set = <Name extends keyof Survey>(name: Name, value: Survey[Name], seen = fields[name]) =>
    change({ ...fields, [name]: value }, { ...fields, [name]: seen })
  /** Picked just now. They are kept by themselves: a reload loses them, and must not lose the rest. */
  const [pictures, setPictures] = useKept<{ start_page?: File | undefined; finish_page?: File | undefined }>('pictures', {})
  // A picked picture is no part of the fields, so it has to be counted on its own.
  const hasAny = hasChanges || Boolean(pictures.start_page || pictures.finish_page)
  const [tab, setTab] = useState<'questions' | 'start' | 'finish' | 'settings'>('questions')
  const [showErrors, setShowErrors] = useState(false)
  const { isBusy, save } = useSaving(onClose)

  // Sends the picture, if one was picked, and gives the page with its id. If sending fails,
  // saveAll fails with it before anything of the survey is written.
  const pageOf = async (name: PageName): Promise<SurveyPage> => {
    const picture = pictures[name]
    return picture ? { ...fields[name], f_id: await sendAnswerFile(place, picture) } : fields[name]
  }
  /** Asks about those who are still answering, and about answers to other words. */
  const isMeant = async (): Promise<boolean> => {
    const reworded = rewordedIn(stored.questions, fields.questions)
    // Only a new duration or other words can touch answers that exist. Without them there is no
    // need to load the answers or to ask.
    if (fields.duration_limit === stored.duration_limit && reworded.length === 0) return true
    // Must come before reading, or answers that have just arrived would be missing from the
    // counts.
    await whenUpToDate(place.peer)
    const all = (await readFeature<{ submission: readonly Sheet[] }>(gid))?.submission ?? []
    const affected = all.filter(({ answers }) => reworded.some(({ id }) => id in readAnswers(answers)))
    // The keys are the last part of the text ids below. They also set the order of asking: first
    // about ended attempts, then about reworded questions.
    const counts = {
      endExams: countEnded(stored, fields, all, serviceNow()),
      // Some have answered more than once.
      rewordQuestions: new Set(affected.map(({ senderId }) => senderId)).size,
    }
    // Nothing is asked for a count of 0, and the first no ends it. Three affected sheets by two
    // people ask with a count of 2.
    for (const [id, count] of Object.entries(counts))
      if (count > 0 && !(await ask({ id: `modals.confirm.${id}`, values: { count, kind: 'survey' } }))) return false
    return true
  }
  const saveAll = async () => {
    if (!hasAny) return
    // Asked before the pictures are sent, so that a no leaves nothing uploaded.
    if (!(await isMeant())) return false
    const [start_page, finish_page] = await Promise.all([pageOf('start_page'), pageOf('finish_page')])
    // The ids of the pictures exist only now, so they follow as a last change, on top of the
    // edits. A page without a new picture is the same on both sides of it.
    await saveSurvey(gid, [...changes, { from: fields, to: { ...fields, start_page, finish_page } }])
  }
  const pageEditor = (name: PageName) => (
    <PageEditor
      page={{ ...fields[name], ...(pictures[name] && { file: pictures[name] }) }}
      onChange={({ file, ...page }) => {
        // An edited description hands the same file back, so it stays. A removed one comes as
        // undefined and clears the entry.
        setPictures({ ...pictures, [name]: file })
        set(name, page)
      }}
    />
  )
  // An end at the very moment of the start counts as well, as nobody could take part. Either of
  // them may be null, which sets no bound.
  const isNever = fields.start_time !== null && fields.end_time !== null && fields.end_time <= fields.start_time
  const moment = (name: 'start_time' | 'end_time', label: string) => (
    <DateField
      hasTime
      // Whoever names the last day without a time means that day, too.
      hour={name === 'end_time' ? 23 : 0}
      label={label}
      value={fields[name]}
      onChange={(value) => set(name, value)}
      error={name === 'end_time' && isNever ? text('modals.examCorrection.errors.endTime') : null}
      showError={showErrors}
      testId={`survey-${name}`}
    />
  )

  return (
    <FormPlaceContext value={place}>
      <ModalFrame
        isOpen={isOpen}
        onClose={onClose}
        hasChanges={hasAny}
        isBusy={isBusy}
        width="sm"
        fullScreenBelow="sm"
        height="min(720px, 92vh)"
        titleFormattedMessageId="modals.survey.settings.modalTitle"
        isBare
        onSubmit={() => {
          // The wrong date may be on a tab that isn't open, so its error is switched on and the
          // tab is brought forward instead of saving.
          setShowErrors(true)
          if (isNever) setTab('settings')
          else void save(saveAll)
        }}
        testId="survey-settings"
        foot={
          <Button type="submit" variant="contained" isBusy={isBusy} data-testid="survey-settings-save">
            {intl.formatMessage({ id: 'button.save' })}
          </Button>
        }
      >
        <Tabs
          className="min-h-0 flex-1"
          panelClassName="overflow-y-auto px-6 py-5"
          value={tab}
          onChange={setTab}
          items={[
            {
              id: 'questions',
              label: text('survey.questions'),
              content: (
                <QuestionsEditor
                  gid={gid}
                  isNew={isNew}
                  saved={stored.questions}
                  questions={fields.questions}
                  onChange={(...change) => set('questions', ...change)}
                />
              ),
            },
            {
              id: 'start',
              label: text('survey.startPage'),
              content: pageEditor('start_page'),
            },
            {
              id: 'finish',
              label: text('survey.finishPage'),
              content: pageEditor('finish_page'),
            },
            {
              id: 'settings',
              label: text('survey.settings'),
              testId: 'survey-settings-rules',
              content: (
                <>
                  <DurationField
                    units={['hours', 'minutes']}
                    label={text('survey.duration')}
                    hint={text('survey.durationHelper')}
                    value={fields.duration_limit * MINUTE}
                    onChange={(value) => set('duration_limit', Math.round((value ?? 0) / MINUTE))}
                  />
                  <CountField
                    label={text('survey.limit')}
                    hint={text('survey.limitHint')}
                    value={fields.submission_limit}
                    onChange={(value) => set('submission_limit', value ?? 0)}
                    maxDigits={6}
                  />
                  <SwitchField
                    className="mb-4"
                    label={text('survey.usersCanFill')}
                    value={fields.disabled}
                    onChange={(value) => set('disabled', value)}
                  />
                  {moment('start_time', text('survey.startTime'))}
                  {moment('end_time', text('survey.endTime'))}
                </>
              ),
            },
          ]}
        />
      </ModalFrame>
    </FormPlaceContext>
  )
}
