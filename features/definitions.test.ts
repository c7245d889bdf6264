/*
 * Checks that when one person edits an exam, survey or form alone, the merged result equals his
 * version and no words are reported lost. Small stored samples are read through each kind's own
 * reader, and every ordered pair of them is treated as one edit.
 */
import { expect, test } from 'vitest'
import { amended, lostWords, type Whole } from '../app/features/settings'
import { EXAM } from './exams/definition'
import { FORM, type FormDefinition, readDefinition } from './forms/definition'
import { SURVEY } from './surveys/definition'

const choice = (id: string, title: string) => ({ id, title, sortKey: 1 })
/**
 * The q_type follows from the choices: none gives 0, one or more gives 1.
 */
const question = (id: string, title: string, ...choices: object[]) => ({ id, title, q_type: choices.length > 0 ? 1 : 0, choices, score: 1 })
/**
 * Between them the samples add, drop, reorder and retitle questions, remove a choice and change
 * single settings.
 */
const SHEETS = [
  {},
  { questions: [question('a', 'Soup?'), question('b', 'Colour?', choice('r', 'Red'), choice('g', 'Green'))], start_time: 5 },
  { questions: [question('b', 'Which colour?', choice('g', 'Green'))], start_page: { desc: 'Hello' }, duration_limit: 5 },
  { questions: [question('c', 'Why?'), question('a', 'Rice?')], start_page: { f_id: '7' }, end_time: 9 },
]
const element = (tag: string, more = {}) => ({ tag, type: 1, title: tag, pageTag: 'p1', ...more })
const FORMS = [[], [element('a', { ext: { most: 1 } }), element('b', { options: ['x'] })], [element('b', { ext: {} })], [element('c')]]

const form: Whole<FormDefinition> = {
  ...FORM,
  key: '',
  // The page list holds p1 because every sample element has that pageTag.
  read: (text) => readDefinition(text, '[{"tag":"p1"}]'),
  write: (value) => JSON.stringify(value),
}

// biome-ignore lint/suspicious/noExplicitAny: each holds something else
test.each<[string, Whole<any>, readonly object[]]>([
  ['an exam', EXAM, SHEETS],
  ['a survey', SURVEY, SHEETS],
  ['a form', form, FORMS],
])('what one person alone changes in %s is saved as he left it', (_, whole, stored) => {
  const all = stored.map((one) => whole.read(JSON.stringify(one)))
  // Four samples give 16 pairs, including each with itself, where nothing may change.
  for (const from of all)
    for (const to of all) {
      const changes = [{ from, to }]
      // The base is the edit's own starting point, so no other change can compete with it.
      const now = amended(whole.field, from, changes)
      expect(whole.field.diff(now, to)).toBeUndefined()
      expect(lostWords(whole, changes, now)).toEqual([])
    }
})
