import type { FormElement } from '../../../ui/elements/form/element'
import type { FormPage } from '../definition'

/** The pages that have something to show now. A form without pages is one. */
export function shownPages(pages: readonly FormPage[], shown: readonly FormElement[]): readonly (FormPage | null)[] {
  if (pages.length === 0) return [null]
  const filled = pages.filter((page) => shown.some(({ pageTag }) => pageTag === page.tag))
  return filled.length > 0 ? filled : [pages[0]!]
}

export const elementsOf = (page: FormPage | null, elements: readonly FormElement[]): readonly FormElement[] =>
  page ? elements.filter(({ pageTag }) => pageTag === page.tag) : elements
