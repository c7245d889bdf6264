import type { SvgIconProps } from '../components/SvgIcon'
import * as icons from '.'

type WithoutEnding<Name> = Name extends `${infer Short}Icon` ? Short : never
export type IconName = WithoutEnding<keyof typeof icons>

/** An icon by its name without the ending "Icon", for lists of commands. An unknown name draws nothing. */
export function Icon({ name, ...props }: { name: IconName | (string & {}) } & SvgIconProps) {
  // biome-ignore lint/performance/noDynamicNamespaceImportAccess: the one place where names are known only at run time
  const Drawing = icons[`${name}Icon` as keyof typeof icons]
  return Drawing ? <Drawing {...props} /> : null
}
