/**
 * Sorts file extensions into numbered kinds, by turning a table of space-separated lists into one
 * map that is searched in lower case.
 */
const extensions: Record<number, string> = {
  0: 'mp3 m4a ogg flac alac m3u wav wma aac',
  1: 'doc docm docx dot dotx txt xlc tex stw sxw odf odt ott rtf pages pdf',
  2: 'xls xlsx xlsm xlsb numbers',
  3: 'epub fb2',
  4: 'jpg jpeg jp2 jps gif tiff png psd sketch webp ico pcx tga raw svg',
  5: 'mp4 3gp m4v webm mkv',
  6: 'apk ipa exe dll',
  7: 'rar zip 7z',
  12: 'sh xml yaml json md info ini',
  13: 'ppt key keynote',
}
/**
 * Object.entries gives the keys as text, hence Number: "pdf" leads to 1, not "1".
 */
const kinds = new Map(Object.entries(extensions).flatMap(([kind, names]) => names.split(' ').map((name) => [name, Number(kind)] as const)))

export const AUDIO = 0
/** What sort of file an extension stands for; -1 for an unknown one. */
export const fileKindByExtension = (extension: string): number => kinds.get(extension.toLowerCase()) ?? -1
