/*
 * Lets an examiner edit a whole exam in five tabs and saves it in one go. The tabs share one set
 * of unsaved fields and change them through `set`; chosen pictures wait beside them as files until
 * saving. Saving first checks the times, then asks about sheets that the changes would affect,
 * then sends the pictures, and only then stores the definition. A refusal or a failure before that
 * last step leaves the stored exam as it was.
 */
import { useMemo, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsGroup } from '../../../api'
import { serviceNow } from '../../../app/account/service-time'
import { sendAnswerFile } from '../../../app/features/answer-files'
import { whenUpToDate } from '../../../app/history/up-to-date'
import { ask } from '../../../app/modals'
import { setting } from '../../../app/peers/group'
import { useGroup } from '../../../app/peers/live'
import { groupPeer } from '../../../app/peers/peer'
import { capital } from '../../../app/texts'
import { FormPlaceContext } from '../../../ui/elements/form/place'
import { useChanges } from '../../../ui/elements/use-changes'
import { Failure } from '../../../ui/kit/components/Failure'
import { useKept } from '../../../ui/kit/components/fields/draft'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { Tabs } from '../../../ui/kit/components/Tabs'
import { useRequest } from '../../../ui/kit/hooks/request'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import {
  EXAM,
  type ExamDefinition,
  type ExamQuestion,
  picturesGone,
  readDefinition,
  SETTING,
  saveDefinition,
  timeProblems,
} from '../definition'
import { countRecounted, countReworded, deadlineOf, latenessOf } from '../scores'
import { ExamAnswerState, readSheets, type Sheet } from '../sheets'
import { OtherTab } from './OtherTab'
import { PageTab } from './PageTab'
import { QuestionsTab } from './QuestionsTab'
import { SignUpTab } from './SignUpTab'

/**
 * Each id also picks the label, the test id and the entry in `content`, so a new tab needs all of
 * them. The order is the one on screen.
 */
const TABS = ['questions', 'signup', 'start', 'finish', 'misc'] as const
type Tab = (typeof TABS)[number]

/**
 * Renders nothing without a group. `Settings` is a component of its own so that its hooks can rely
 * on having one.
 */
export default function ExamSettingsModal({ gid, ...dialog }: DialogProps<'examSettings'>) {
  const group = useGroup(gid)
  return group && <Settings {...dialog} group={group} />
}

/**
 * What the tabs get in common: the edited fields, the saved state to compare with, and the one way
 * to change a field.
 */
export interface TabProps {
  fields: ExamDefinition
  /** As others have it by now. What was only added here can still become something else. */
  saved: ExamDefinition
  /** `seen`: what was changed, where that is older than the fields. */
  set: <Name extends keyof ExamDefinition>(name: Name, value: ExamDefinition[Name], seen?: ExamDefinition[Name]) => void
}

/** Everything about an exam, saved together. */
function Settings({ group, isOpen, onClose, isNew = false }: Omit<DialogProps<'examSettings'>, 'gid'> & { group: JsGroup }) {
  const intl = useIntl()
  const stored = setting(group, SETTING)
  // Stays the same object while the stored setting does. A missing sign-up form becomes an empty
  // list, so the fields always hold a list there.
  const before = useMemo(() => {
    const definition = readDefinition(stored)
    return { ...definition, signUp: definition.signUp ?? [] }
  }, [stored])
  const { value: fields, change, changes, hasChanges } = useChanges<ExamDefinition>(before, EXAM)
  // Passes two whole definitions that differ from the fields in one name at most: the new state,
  // and the one the change started from. Without `seen`, that is the current value.
  const set: TabProps['set'] = (name, value, seen = fields[name]) => change({ ...fields, [name]: value }, { ...fields, [name]: seen })
  const [tab, setTab] = useKept<Tab>('tab', 'questions')
  // Files are not part of the fields, which is why the modal's `hasChanges` looks at them
  // separately.
  const [pictures, setPictures] = useKept<{ start?: File | undefined; finish?: File | undefined }>('pictures', {})
  const peer = useMemo(() => groupPeer(group.id), [group.id])
  // Kept stable because it is the value of a context: a new object at each render would render its
  // readers again.
  const place = useMemo(() => ({ peer }), [peer])

  const [isEndNew, setEndNew] = useState(false)
  const [showErrors, setShowErrors] = useState(false)
  // Computed at each render, but `showErrors` stays false until the first try to save.
  const problems = timeProblems(before, fields, isEndNew, serviceNow())
  // Problems with the times stop the save and bring up the tab that shows them.
  const save = () => {
    setShowErrors(true)
    if (Object.keys(problems).length > 0) setTab('misc')
    else void run()
  }
  /** Asks about those who are still answering, and about those who have their result. */
  const isMeant = async (questions: ExamDefinition['questions']): Promise<boolean> => {
    // Must come before reading the sheets, or those not loaded yet would be missing from the
    // counts.
    await whenUpToDate(peer)
    const sheets = await readSheets(peer)
    const [open, done] = [true, false].map((isOpen) => sheets.filter(({ status }) => (status === ExamAnswerState.ANSWERING) === isOpen))
    // An attempt without a deadline gets infinity and so is never over.
    const isOver = (exam: ExamDefinition, { startTime }: Sheet) => (deadlineOf(exam, startTime) ?? Number.POSITIVE_INFINITY) <= serviceNow()
    // Counts only attempts that this change ends. If the limit goes from 60 to 30 minutes, one
    // begun 40 minutes ago had 20 left and is now 10 over; one begun 70 minutes ago was over
    // before and doesn't count.
    const ended = open!.filter((sheet) => !isOver(before, sheet) && isOver(fields, sheet))
    // The same for sheets handed in: in time by the old rules, late by the new ones. Handed in
    // after 40 minutes, such a sheet becomes 10 minutes late, well above the 30 seconds that
    // `latenessOf` lets pass.
    const late = done!.filter((sheet) => latenessOf(before, sheet) === 0 && latenessOf(fields, sheet) > 0)
    const counts = {
      ...{ endExams: ended.length, lateExams: late.length, recountExams: countRecounted(before.questions, questions, done!) },
      rewordQuestions: countReworded(before.questions, questions, sheets),
    }
    // Asks one question after another, and only for counts above zero. The first refusal ends it.
    for (const [id, count] of Object.entries(counts))
      if (count > 0 && !(await ask({ id: `modals.confirm.${id}`, values: { count, kind: 'exam' } }))) return false
    return true
  }
  const { isBusy, error, run } = useRequest('The exam was not saved', async () => {
    // A new question is one for those who hand in from now on.
    const isAdded = ({ id }: ExamQuestion) => before.questions.every((question) => question.id !== id)
    // The index keeps new questions in order though they are stamped together: at time 1000,
    // positions 3 and 4 get 1003 and 1004. Being later than the end of sheets already handed in,
    // the keys keep `questionsFor` from counting these questions there.
    const questions = fields.questions.map((question, at) => (isAdded(question) ? { ...question, sort_key: serviceNow() + at } : question))
    // Stands before anything is sent, so a refusal leaves no picture behind in the group.
    if (!(await isMeant(questions))) return
    const page = async (name: 'start' | 'finish') => {
      const picture = pictures[name]
      // Sending gives the id that the page then refers to. A page without a newly chosen file goes
      // on as it is in the fields.
      return picture ? { ...fields[name], f_id: await sendAnswerFile({ peer }, picture) } : fields[name]
    }
    // Both must succeed before the definition is saved, since it needs their ids.
    const [start, finish] = await Promise.all([page('start'), page('finish')])
    const changed = { ...fields, start, finish, questions }
    // The last step adds what only came about while saving, the picture ids and sort keys, to the
    // changes made by hand. Old pictures are deleted after this, because until then the stored
    // exam still refers to them.
    await saveDefinition(group.id, [...changes, { from: fields, to: changed }])
    // A picture that was taken away goes from the group, too.
    for (const rid of picturesGone(before, changed)) Api.deleteMessage(peer, rid)
    // Reached only after a successful save. After a refusal the modal stays open with its changes.
    onClose()
  })

  const shared = { fields, saved: before, set }
  const content = {
    questions: <QuestionsTab {...shared} gid={group.id} isNew={isNew} />,
    signup: <SignUpTab {...shared} gid={group.id} />,
    start: <PageTab {...shared} name="start" picture={pictures.start} setPicture={(start) => setPictures({ ...pictures, start })} />,
    finish: <PageTab {...shared} name="finish" picture={pictures.finish} setPicture={(finish) => setPictures({ ...pictures, finish })} />,
    misc: <OtherTab {...shared} problems={problems} showErrors={showErrors} onNewEnd={() => setEndNew(true)} />,
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={Boolean(hasChanges || pictures.start || pictures.finish)}
      width="md"
      fullScreenBelow="sm"
      height="80vh"
      titleFormattedMessageId="exam.settings.settingsModal.modalTitle"
      submitTextId="button.done"
      onSubmit={save}
      isBusy={isBusy}
      isBare
      testId="exam-settings-modal"
    >
      <FormPlaceContext value={place}>
        <Tabs
          items={TABS.map((id) => ({
            id,
            label: capital(intl.formatMessage({ id: `exam.settings.settingsModal.${id}` })),
            testId: `exam-settings-${id}`,
            content: content[id],
          }))}
          value={tab}
          onChange={setTab}
          className="min-h-0 flex-1"
          panelClassName="overflow-y-auto px-6 py-4"
        />
      </FormPlaceContext>
      <Failure error={error} className="px-6 pt-2" />
    </ModalFrame>
  )
}
