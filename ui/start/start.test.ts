/*
 * Checks when the installation prompt is due again, judged by the stored value and a given time.
 */
import { expect, test } from 'vitest'
import { isPromptDue } from './AddToHomeScreenPrompt'

/**
 * Fixed, so that the ages below don't depend on the clock.
 */
const now = Date.parse('2026-05-02T12:00:00Z')

test.each([
  { shown: null, isDue: true },
  { shown: '2026-05-01T13:00:00.000Z', isDue: false }, // 23 hours ago
  { shown: '2026-05-01T11:00:00.000Z', isDue: true }, // 25 hours ago
  { shown: 'true', isDue: false }, // shown twice
])('the installation is offered after $shown: $isDue', ({ shown, isDue }) => {
  expect(isPromptDue(shown, now)).toBe(isDue)
})
