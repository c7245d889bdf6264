import type { MenuCommand } from '../../../ui/kit/components/CommandMenu'

/** The project's tasks as a file, for whoever belongs to it. */
export const exportCommands = (gid: number): MenuCommand[] =>
  (['csv', 'xlsx'] as const).map((format) => ({
    textId: `modals.dialogInfo.group.form.export${format === 'csv' ? 'Csv' : 'Xlsx'}`,
    icon: 'Download',
    testId: `project-export-${format}`,
    run: () => void import('./export').then(({ exportProject }) => exportProject(gid, format)),
  }))
