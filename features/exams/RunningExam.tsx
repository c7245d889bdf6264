/*
 * Watches one attempt without drawing anything, and hands it in at its deadline while another page
 * is shown. The deadline follows from the sheet's start and the exam's definition; one effect
 * tells the user that time is up, the other merges the answers kept on this device into the sheet
 * and sends it.
 */
import { useEffect, useMemo } from 'react'
import { ConnectionStore } from '../../app/account/live'
import { useServiceNow } from '../../app/account/service-time'
import { useCurrentPeer } from '../../app/chat/dialogs'
import { openModal } from '../../app/modals'
import { useGroup } from '../../app/peers/live'
import { groupPeer } from '../../app/peers/peer'
import { useStore } from '../../app/state'
import { formatText } from '../../app/texts'
import { definitionOf } from './definition'
import { keepAnswers, keptAnswers, PATIENCE } from './running'
import { deadlineOf } from './scores'
import { ExamAnswerState, updateExamSubmission, useExam, withAnswers } from './sheets'

/** Hands an attempt in when its time is up. The exam's own page does that itself. */
export default function RunningExam({ gid, rid }: { gid: number; rid: string }) {
  const group = useGroup(gid)
  const sheet = useExam({ id: gid })?.sheets.find((one) => one.rid === rid)
  const peer = groupPeer(gid)
  const isShown = useCurrentPeer()?.key === peer.key
  // Before that nobody knows whether it was handed in elsewhere.
  const isCurrent = useStore(ConnectionStore) === 'online'
  const definition = useMemo(() => definitionOf(group), [group])
  const deadline = sheet?.status === ExamAnswerState.ANSWERING ? deadlineOf(definition, sheet.startTime) : null
  // Without a deadline this is minus infinity, so a sheet that is no longer being answered is not
  // over either.
  const late = useServiceNow() - (deadline ?? Number.POSITIVE_INFINITY)
  const isOver = isCurrent && !isShown && late >= 0
  // Kept answers go out as soon as time is up. With none, it waits until `late` reaches PATIENCE,
  // and a sheet handed in meanwhile drops out.
  const isDue = isOver && (late >= PATIENCE || keptAnswers(rid).length > 0)

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the time is up
  useEffect(() => {
    if (isOver) openModal('info', { text: `${group?.name}\n${formatText('modals.info.examTimeOutMessage')}` })
  }, [isOver])
  // biome-ignore lint/correctness/useExhaustiveDependencies: once
  useEffect(() => {
    if (!isDue || !sheet || deadline === null) return
    const answers = withAnswers(sheet.answers, keptAnswers(rid))
    // The end is the deadline, not the later moment of sending. Kept answers are cleared after
    // success alone, so a failure doesn't lose them.
    updateExamSubmission(peer, rid, { answers, status: ExamAnswerState.ANSWERED, endTime: deadline }, sheet.answers).then(
      () => keepAnswers(rid, []),
      (error) => console.warn('The answers were not handed in', error),
    )
  }, [isDue])
  return null
}
