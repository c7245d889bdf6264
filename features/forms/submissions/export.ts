/*
 * Turns form submissions into spreadsheet rows. People are loaded first, then the rows are filled
 * side by side from one list of columns, which also gives the heading its titles, so that both
 * line up.
 */
import { chosenName, loadPeople } from '../../../app/peers/people'
import { formatText } from '../../../app/texts'
import { cellOf } from '../../../ui/elements/form/answer-cell'
import { type FormElement, typesFor } from '../../../ui/elements/form/element'
import { momentCells } from '../../../ui/elements/spreadsheet/cells'
import type { SheetCell } from '../../../ui/elements/spreadsheet/spreadsheet'
import type { Submission } from '../forms'

const EXPORTED = typesFor('exported')

/** A heading, then a row for each submission. */
export async function toRows(elements: readonly FormElement[], submissions: readonly Submission[]): Promise<SheetCell[][]> {
  // chosenName below is called without waiting, so the people have to be loaded before any row is
  // built.
  await loadPeople(submissions.map(({ senderId }) => senderId))
  const columns = elements.filter(({ type }) => EXPORTED.includes(type))
  const heading = ['sender', 'date', 'dayOfWeek', 'time'].map((name) => formatText(`form.export.${name}`))
  const rows = submissions.map(async ({ senderId, date, answers, number }) => {
    const values = new Map(answers.map(({ tag, value }) => [tag, value]))
    // A question without an answer still gets a cell, or the later ones would slide under the
    // wrong titles.
    const cells = columns.map((element) => cellOf(element, values.get(element.tag) ?? '', number))
    return [chosenName(senderId), ...momentCells(date), ...(await Promise.all(cells))]
  })
  return [[...heading, ...columns.map(({ title = '' }) => title)], ...(await Promise.all(rows))]
}
