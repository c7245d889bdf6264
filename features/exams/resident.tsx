import { useStore } from '../../app/state'
import { LatePart, lazyUnit } from '../../ui/kit/lazy-unit'
import { RunningStore } from './running'

const RunningExam = lazyUnit(() => import('./RunningExam'))

/** Knows when the time of the own attempts is up, whatever the person is looking at. */
export default function RunningExams() {
  return Object.entries(useStore(RunningStore)).map(([rid, gid]) => (
    <LatePart key={rid}>
      <RunningExam gid={gid} rid={rid} />
    </LatePart>
  ))
}
