import type { FieldValue, FormElement } from './element'

type WithOptions = Pick<FormElement, 'options'>

/** Options between two that are there before and after, by the second of these. */
function between(options: readonly string[], others: readonly string[]): Map<string | null, string[]> {
  const runs = new Map<string | null, string[]>()
  let run: string[] = []
  for (const option of options) {
    if (!others.includes(option)) run.push(option)
    else {
      runs.set(option, run)
      run = []
    }
  }
  return runs.set(null, run)
}

/** What became of the options that a field no longer has: their new names, line by line, or null. */
export function goneOptions({ options: old = [] }: WithOptions, { options = [] }: WithOptions): ReadonlyMap<string, string | null> {
  const now = between(options, old)
  return new Map(
    [...between(old, options)].flatMap(([end, gone]) => {
      const names = now.get(end) ?? []
      return gone.map((option, at) => [option, names.length === gone.length ? names[at]! : null] as const)
    }),
  )
}

/** Answers that nobody has sent yet, by the names that their options have now. */
export function renamed<Answers extends Readonly<Record<string, FieldValue>>>(
  answers: Answers,
  before: readonly (WithOptions & { readonly tag: string })[],
  now: readonly FormElement[],
): Answers {
  const old = new Map(before.map((element) => [element.tag, element]))
  const changed = now.flatMap((element): [string, FieldValue][] => {
    const value = answers[element.tag]
    const options = old.get(element.tag)?.options
    const gone = value?.length && options && element.options ? goneOptions({ options }, element) : null
    if (!value || !gone?.size) return []
    const name = (choice: string) => gone.get(choice) ?? choice
    return [[element.tag, typeof value === 'string' ? name(value) : (value as readonly string[]).map(name)]]
  })
  return changed.length > 0 ? { ...answers, ...Object.fromEntries(changed) } : answers
}
