/*
 * Runs a small program in a Node process of its own and compares what it prints with one line. The
 * program writes a due day in each of five zones and reads it in each of them. Results are keys of
 * a map, so pairs that agree fall together into one entry.
 */
import { spawnSync } from 'node:child_process'
import { expect, test } from 'vitest'

// A day is chosen in one zone and read in another. Only a program of its own can change its zone while it runs.
const ANYWHERE = `
  import { dayHere, formatDate, keptDay } from './app/texts'
  import { addDaysToDate } from './features/projects/dependencies'
  import { toChartTask } from './features/projects/gantt/rows'
  import { spanOf } from './features/projects/gantt/chart/tasks'
  import { isTaskOverdue } from './features/projects/model'
  const zones = ['Asia/Tehran', 'Europe/Istanbul', 'Asia/Dubai', 'Europe/Berlin', 'America/New_York']
  const dayOf = (time) => formatDate(dayHere(Number(time)), 'D MM')
  const found = new Map()
  for (const writer of zones) for (const reader of zones) {
    process.env.TZ = writer
    const dueDate = String(keptDay(new Date(2027, 2, 22, 23).getTime()))
    process.env.TZ = reader
    const isLate = (day, hour) => isTaskOverdue({ dueDate, status: 'DOING' }, new Date(2027, 2, day, hour).getTime())
    // Summer time begins on the 28th in Berlin.
    const follower = addDaysToDate(dueDate, 7)
    // Another program keeps a day as its midnight, and this one has 25 hours in Berlin.
    const next = dayOf(addDaysToDate(String(new Date(2027, 9, 31).getTime()), 1))
    const { start, end } = spanOf(toChartTask({ startDate: dueDate, dueDate }, new Set()))
    const bar = [start, end].map((time) => formatDate(time, 'D HH')).join('-')
    found.set([dayOf(dueDate), isLate(22, 23), isLate(23, 0), dayOf(follower), next, bar].join(), writer + ' ' + reader)
  }
  console.log(new Date(2027, 2, 5).getTimezoneOffset(), [...found.keys()].join(' | '))
`

test('a task that is due on the 22nd is due on the 22nd wherever it was written and is read', () => {
  // The tsx import lets the child load TypeScript modules, and its relative imports start from the
  // working directory.
  const { stdout, stderr } = spawnSync(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', ANYWHERE], { encoding: 'utf8' })
  // 300 is New York's winter offset in minutes: it was the last reader, so the zone did change. A
  // single result without a bar means that all 25 pairs agree. If nothing is printed, the child's
  // errors appear here instead.
  expect(stdout.trim() || stderr).toBe('300 22 03,false,true,29 03,1 11,22 00-23 00')
})
