import { isRecord, list, number, text } from '../../../api/read'
import { generateElementTag } from './element'

/** One of the answers that a question of an exam or a survey offers. */
export interface Choice {
  readonly id: string
  readonly sortKey: number
  readonly title: string
}

export interface WithChoices {
  readonly choices: readonly Choice[]
  /** Those that it once offered. Somebody may have chosen them. Other programs don't know these. */
  readonly former_choices?: readonly Choice[]
}

const readChoices = (value: unknown): Choice[] =>
  list(value).flatMap((choice) =>
    isRecord(choice) && choice.id !== undefined
      ? [{ ...choice, id: text(choice.id), sortKey: number(choice.sortKey), title: text(choice.title) }]
      : [],
  )

export const choicesOf = ({ choices, former_choices }: Readonly<Record<string, unknown>>): WithChoices => ({
  choices: readChoices(choices),
  ...(former_choices !== undefined && { former_choices: readChoices(former_choices) }),
})

/** These choices in place of those of a question, which keeps what is taken away. */
export function withChoices({ choices: before, former_choices = [] }: WithChoices, choices: readonly Choice[]): WithChoices {
  const former = [...former_choices, ...before].filter(({ id, title }) => title && !choices.some((choice) => choice.id === id))
  return { choices, ...(former.length > 0 && { former_choices: former }) }
}

/** What somebody chose, by its id. A title that nobody knows any more is empty. */
export function chosenOf({ choices, former_choices = [] }: WithChoices, id: string): { title: string; isGone: boolean } {
  const offered = choices.find((choice) => choice.id === id)
  return { title: (offered ?? former_choices.find((choice) => choice.id === id))?.title ?? '', isGone: !offered }
}

/** The questions whose words are others by now, or those of a choice: what was answered to them would read as an answer to something else. */
export function rewordedIn<Question extends WithChoices & { id: string; title: string }>(
  before: readonly Question[],
  now: readonly Question[],
): Question[] {
  const isOther = (one: { id: string; title: string }, others: readonly { id: string; title: string }[]) =>
    others.some(({ id, title }) => id === one.id && title !== one.title)
  return before.filter((question) => {
    const choices = now.find(({ id }) => id === question.id)?.choices ?? []
    return isOther(question, now) || question.choices.some((choice) => isOther(choice, choices))
  })
}

/** The choices with titles from a place on: the one that stands there takes the first, the others come after it as new ones. */
export function withTitles(choices: readonly Choice[], at: number, titles: readonly string[]): Choice[] {
  const taken = choices.map(({ id }) => id)
  const given = titles.map((title, index) => {
    const there = index === 0 && choices[at]
    if (there) return { ...there, title }
    const id = generateElementTag(taken, 'c')
    taken.push(id)
    return { id, sortKey: Date.now() + index, title }
  })
  return [...choices.slice(0, at), ...given, ...choices.slice(at + 1)]
}
