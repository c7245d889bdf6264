const BROWSERS: readonly [RegExp, string][] = [
  [/Edg/, 'Edge'],
  [/OPR\//, 'Opera'],
  [/Firefox\/|FxiOS/, 'Firefox'],
  [/Electron\//, ''],
  [/Chrome\/|CriOS/, 'Chrome'],
  [/Safari\//, 'Safari'],
]
const SYSTEMS: readonly [RegExp, string][] = [
  [/Windows/, 'Windows'],
  [/Android/, 'Android'],
  [/iPhone|iPad|iPod/, 'iOS'],
  [/Macintosh/, 'macOS'],
  [/CrOS/, 'ChromeOS'],
  [/Linux/, 'Linux'],
]

const find = (names: readonly [RegExp, string][], text: string) => names.find(([pattern]) => pattern.test(text))?.[1]

/** There the program is no desktop's, whatever it registers as. */
export const isPhone = (title: string): boolean => /Android|iPhone|iPad|iPod/.test(title)

/** Browsers register with all they say about themselves; people know theirs as "Firefox, Windows". */
export function deviceName(title: string): string {
  if (!title.startsWith('Mozilla/')) return title
  return [find(BROWSERS, title), find(SYSTEMS, title)].filter(Boolean).join(', ') || title
}
