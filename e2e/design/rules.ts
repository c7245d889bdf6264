import { type AxeResults, source } from 'axe-core'
import type { Page } from 'playwright-core'

/** Colours that people chose are theirs. */
const CHOSEN = ['[style*="--tint: #"]']
const WCAG = ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa']

/** The rules of WCAG 2.2, A and AA, that the page breaks, each with the element that breaks it. */
export async function brokenRules(page: Page): Promise<string[]> {
  await page.evaluate(source)
  const { violations } = await page.evaluate<AxeResults>(
    `axe.run({ exclude: ${JSON.stringify(CHOSEN)} }, { runOnly: ${JSON.stringify(WCAG)}, resultTypes: ['violations'] })`,
  )
  return violations.flatMap(({ id, nodes }) => nodes.map(({ target, html }) => `${id}: ${target.join(' ')} ${html.slice(0, 200)}`))
}
