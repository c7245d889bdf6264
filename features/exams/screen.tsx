/*
 * Supplies the exam's view and two lists of commands, one for the toolbar and one for the group's
 * info. Both hooks build their lists anew at each render from the sheets and the run that
 * `useExam` gives, and from the definition in the group. A run is the attempt on screen: starting
 * opens one under a fresh random id, stopping hands it in if it is still being answered and then
 * closes it. Entries whose condition fails stay in the lists as false values.
 */
import { Api } from '../../api'
import { whileOnline } from '../../app/account/online'
import { attemptOf } from '../../app/features/attempts'
import { useUpToDate } from '../../app/history/up-to-date'
import { ask, openModal } from '../../app/modals'
import { groupPeer } from '../../app/peers/peer'
import type { FeatureScreen } from '../../ui/conversation/page/feature-screen'
import { definitionOf } from './definition'
import { ExamView } from './ExamView'
import { handleExamXlsxExport } from './export'
import { questionBefore } from './scores'
import { closeRun, ExamAnswerState, openRun, RULES, useExam } from './sheets'

export default {
  View: ExamView,
  // Both hooks are called before the early return, so that their number is the same at each
  // render.
  useCommands({ peer, group, isAdmin, isGuest }) {
    const exam = useExam(group)
    const isLoaded = useUpToDate(peer) !== 'loading'
    const definition = definitionOf(group)
    if (!exam) return []
    const own = exam.sheets.filter(({ senderId }) => senderId === Api.getUid())
    // True only while the run is an own sheet that isn't handed in. With another run, stopping
    // asks nothing and hands in nothing.
    const isAnswering = own.some(({ rid, status }) => rid === exam.run && status === ExamAnswerState.ANSWERING)
    // Before the first attempt its start page stands there anyway. How many there were on other devices must be known first.
    const canStart = isLoaded && !isGuest && definition.questions.length > 0 && !exam.run
    const start = () => {
      // A limit of 0 means no limit. With a limit of 2, two own sheets of whatever status bring
      // the notice instead of a third run.
      if (definition.submissionLimit > 0 && own.length >= definition.submissionLimit)
        openModal('info', { textId: 'exam.settings.submissionLimitError' })
      else openRun(group.id, Api.createRandomId())
    }
    const stop = async () => {
      if (!isAnswering) return closeRun(group.id, true)
      const attempt = attemptOf(group.id, exam.run!, RULES)
      const { answers } = attempt.store.getState()
      if (!(await ask(questionBefore(definition.questions, answers)))) return
      // Without a connection it is handed in later.
      const isDone = await whileOnline(attempt.handIn())
      // Only an exact `false` keeps the run on screen; `undefined` counts as done.
      if (isDone !== false) closeRun(group.id)
    }
    return [
      exam.run !== null &&
        (isAdmin || own.length > 0) && { textId: 'tooltip.toolbar.stopExam', icon: 'Stop', testId: 'exam-stop', run: stop },
      canStart && { textId: 'tooltip.toolbar.startExam', icon: 'Play', testId: 'exam-start', run: start },
      !isGuest && {
        textId: 'tooltip.toolbar.mySubmissions',
        icon: 'List',
        testId: 'exam-my-submissions',
        run: () => openModal('examSubmissions', { gid: group.id, isOwn: true }),
      },
    ]
  },
  useInfoCommands({ group, isAdmin }) {
    const exam = useExam(group)
    if (!isAdmin) return []
    return [
      { textId: 'modals.dialogInfo.group.exam.submissions', icon: 'List', run: () => openModal('examSubmissions', { gid: group.id }) },
      {
        textId: 'modals.dialogInfo.group.exam.settings',
        icon: 'Settings',
        testId: 'exam-settings',
        run: () => openModal('examSettings', { gid: group.id }),
      },
      definitionOf(group).questions.length > 0 &&
        exam && {
          textId: 'modals.dialogInfo.group.form.exportXlsx',
          icon: 'Download',
          testId: 'exam-export',
          run: () => void handleExamXlsxExport(groupPeer(group.id), definitionOf(group)),
        },
    ]
  },
} satisfies FeatureScreen
