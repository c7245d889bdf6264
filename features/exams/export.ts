/*
 * Turns an exam's sheets into a spreadsheet. `handleExamXlsxExport` hands `offerExport` a function
 * that reads the sheets, loads the people, looks up the names of handed-in files and passes all of
 * it to `sheetRows`, whose rows then become the workbook. The people have to be loaded before the
 * rows are built, because names are asked for synchronously there. Headings and cells are made
 * from the same sorted questions and filtered sign-up elements, which keeps the columns in line.
 */
import { MessagesDB } from '../../app/messages/database'
import { toUiMessage } from '../../app/messages/message'
import type { UiPeer } from '../../app/peers/peer'
import { chosenName, loadPeople } from '../../app/peers/people'
import { capital, formatText, localizeDigits, numberText } from '../../app/texts'
import { cellOf } from '../../ui/elements/form/answer-cell'
import { chosenOf } from '../../ui/elements/form/choices'
import { SPEAKING_TYPES } from '../../ui/elements/form/element'
import { dateCell, numberCell } from '../../ui/elements/spreadsheet/cells'
import { offerExport } from '../../ui/elements/spreadsheet/offer'
import { type MergedCell, type SheetCell, toXlsx } from '../../ui/elements/spreadsheet/spreadsheet'
import { type ExamDefinition, type ExamQuestion, ExamQuestionType } from './definition'
import { answerTo, resultOf, round, scoreOf } from './scores'
import { type ExamAnswer, readSheets, type Sheet } from './sheets'
import { statusId, takenText } from './texts'

const label = (name: string) => formatText(`exam.submission.${name}`)

function chosenText(question: ExamQuestion, { c_id }: ExamAnswer): string {
  if (!c_id) return ''
  // A choice that was taken away since is still shown by its title, with a note behind it, or by
  // the note alone where no title is known.
  const { title, isGone } = chosenOf(question, c_id)
  const gone = formatText('form.optionGone')
  return isGone ? (title ? `${title} (${gone})` : gone) : title
}

/** A row a sheet, and for each question three columns: the answer, its points, and what the examiner said. */
export async function sheetRows(
  definition: ExamDefinition,
  sheets: readonly Sheet[],
  nameOf: (uid: number) => string,
  /** Names of the files that were handed in, by their messages. */
  files: ReadonlyMap<string, string> = new Map(),
): Promise<(SheetCell | MergedCell | null)[][]> {
  // Copied first, as `sort` works in place and would reorder the caller's definition.
  const questions = [...definition.questions].sort((a, b) => a.sort_key - b.sort_key)
  // Elements that merely say something hold no answer and get no column.
  const elements = (definition.signUp ?? []).filter(({ type }) => !SPEAKING_TYPES.includes(type))
  const results = sheets.map((sheet) => resultOf(definition, sheet))
  const most = round(questions.reduce((sum, { score }) => sum + score, 0))
  // Who handed in before there was some question has a sum of his own.
  const hasOwnSums = results.some((result) => result.most !== most)
  const fixed = ['row', 'name', 'startTime', 'responseTime', 'status'].map((name) => label(`examHeader.${name}`))
  const scoreFrom = (score: number) => `${label('examHeader.scoreFrom')} ${numberText(score)}`
  // With one sum for everybody it stands in the heading of the score column. Otherwise a second
  // column tells each person's own.
  const sums = hasOwnSums ? [capital(formatText('modals.examCorrection.score')), label('examHeader.scoreFrom')] : [scoreFrom(most)]
  const before = [...fixed, ...sums, ...elements.map(({ title }) => title ?? '')]
  // The first two rows are headings. Fixed columns span both, a question's number spans three
  // columns, and the nulls stand where a merged cell already reaches.
  return [
    [
      ...before.map((value) => ({ value, rows: 2 })),
      ...questions.flatMap((_, index) => [{ value: `${label('question')} ${localizeDigits(index + 1)}`, columns: 3 }, null, null]),
    ],
    [...before.map(() => null), ...questions.flatMap(({ title, score }) => [title, scoreFrom(score), label('reviewerComment')])],
    ...(await Promise.all(
      sheets.map(async (sheet, index) => [
        index + 1,
        nameOf(sheet.senderId),
        dateCell(sheet.startTime, ' HH:mm'),
        takenText(definition, sheet),
        formatText(statusId(sheet)),
        results[index]!.score,
        ...(hasOwnSums ? [results[index]!.most] : []),
        ...(await Promise.all(elements.map((element) => cellOf(element, sheet.info.find(({ tag }) => tag === element.tag)?.value ?? '')))),
        ...questions.flatMap((question) => {
          const answer = answerTo(sheet.answers, question)
          // Three empty cells, not an empty list: otherwise the following questions would slide to
          // the left.
          if (!answer) return ['', '', '']
          const isChoice = question.q_type === ExamQuestionType.MULTIPLE_CHOICE
          // A file whose name isn't known falls through to an empty cell.
          const said = (isChoice ? chosenText(question, answer) : answer.f_id ? files.get(answer.f_id) : answer.text) ?? ''
          return [
            question.q_type === ExamQuestionType.NUMERIC ? numberCell(said) : said,
            scoreOf(question, answer) ?? '',
            answer.admin_comment ?? '',
          ]
        }),
      ]),
    )),
  ]
}

async function fileNames(peer: UiPeer, sheets: readonly Sheet[]): Promise<ReadonlyMap<string, string>> {
  // An answer without a file adds an empty list, which `flatMap` drops.
  const rids = sheets.flatMap(({ answers }) => answers.flatMap(({ f_id }) => f_id ?? []))
  const rows = await MessagesDB(peer.key).getMessages(rids)
  return new Map(
    rows.flatMap((row) => {
      const content = row && toUiMessage(row).content
      // Messages that weren't found or carry no file name are left out of the map.
      return content && 'fileName' in content && content.fileName ? [[row.rid, content.fileName]] : []
    }),
  )
}

export const handleExamXlsxExport = (peer: UiPeer, definition: ExamDefinition): Promise<void> =>
  offerExport(peer, 'exam-data.xlsx', async () => {
    const sheets = await readSheets(peer)
    // Must come before `sheetRows`, which calls `chosenName` without waiting.
    await loadPeople(sheets.map(({ senderId }) => senderId))
    return toXlsx(await sheetRows(definition, sheets, chosenName, await fileNames(peer, sheets)), 'data', 'Exam export')
  })
