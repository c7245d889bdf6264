/*
 * Draws a table of the icon module's exports and, below it, the status icons. The first table
 * walks the module itself, so a new export appears without a change here, but it must be a
 * component that can be drawn without props.
 */
import * as icons from '../kit/icons'
import { ForumAnswerMarkIcon, ForumQuestionIcon, TaskStatusIcons } from '../kit/icons/status'
import { Section } from './Preview'

/**
 * Labels drop a trailing 'Icon', so 'EyeIcon' reads 'Eye'; the keys keep the full name.
 */
export default function IconTable() {
  return (
    <>
      <Section title="Icons">
        <div className="grid grid-cols-[repeat(auto-fill,minmax(8rem,1fr))] gap-x-2 gap-y-5">
          {Object.entries(icons).map(([name, Drawing]) => (
            <div key={name} className="flex flex-col items-center gap-1 text-center text-typo-secondary text-xs">
              <Drawing />
              {name.replace(/Icon$/, '')}
            </div>
          ))}
        </div>
      </Section>
      <Section title="States">
        <div className="flex flex-wrap gap-4">
          {Object.entries(TaskStatusIcons).map(([name, Drawing]) => (
            <div key={name} className="flex flex-col items-center gap-1 text-typo-secondary text-xs">
              <Drawing />
              {name}
            </div>
          ))}
          <ForumQuestionIcon width={24} />
          <ForumAnswerMarkIcon width={24} />
        </div>
      </Section>
    </>
  )
}
