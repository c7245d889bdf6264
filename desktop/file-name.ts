import { open } from 'node:fs/promises'
import path from 'node:path'

const MOST_BYTES = 200
/** Blanks of any width, none too, and dots: systems drop them, and what stands before them is the ending then. */
const ENDS = /^[.\p{Zs}\p{Cf}]+|[.\p{Zs}\p{Cf}]+$/gu
/** Names that Windows keeps for devices, whatever their extension. */
const RESERVED = /^(con|prn|aux|nul|com\d|lpt\d)(\.|$)/i

/** Makes a name that somebody else chose fit for a folder of ours: no path, nothing invisible, nothing that a system reads otherwise. */
export function safeName(given: string, extension = ''): string {
  const clean = (text: string) =>
    text
      .split(/[/\\]/)
      .at(-1)!
      // Marks that turn the reading direction can make "exe" look like the end of a picture's name.
      .replace(/[\p{Cc}\u202a-\u202e\u2066-\u2069]/gu, '')
      .replace(/[<>:"|?*]/g, '_')
      .replace(ENDS, '')
  let name = clean(given) || 'file'
  const ending = clean(extension)
  if (ending && !name.toLowerCase().endsWith(`.${ending.toLowerCase()}`)) name += `.${ending}`
  if (RESERVED.test(name)) name = `_${name}`
  const { name: stem, ext } = path.parse(name)
  return shorten(stem, MOST_BYTES - Math.min(Buffer.byteLength(ext), MOST_BYTES / 2)) + shorten(ext, MOST_BYTES / 2)
}

function shorten(text: string, bytes: number): string {
  let short = text
  while (Buffer.byteLength(short) > bytes) short = [...short].slice(0, -1).join('')
  return short
}

// Endings by which one system or another runs a file instead of showing it.
const PROGRAMS = [
  ...'appref-ms application bat cmd com cpl exe gadget hta inf jar js jse lnk msc msi msix msp mst pif ps1 reg scf scr url vb vbe vbs ws wsf wsh'.split(
    ' ',
  ),
  ...'action app command jnlp pkg scpt terminal webloc workflow'.split(' '),
  ...'appimage csh deb desktop flatpakref ksh rpm run sh zsh'.split(' '),
  ...'appinstaller bash chm diagcab fileloc inetloc iqy library-ms msh ps1xml rdp sct search-ms settingcontent-ms shb shs website wsc xll'.split(
    ' ',
  ),
  // What carries programs inside: discs, and documents with macros.
  ...'dmg img iso mpkg vhd vhdx docm dotm potm ppam ppsm pptm xlam xlsm xltm'.split(' '),
  ...'py pyc pyw pyz pyzw'.split(' '),
]

export const isProgram = (file: string): boolean => PROGRAMS.includes(path.extname(file.replace(ENDS, '')).slice(1).toLowerCase())

/** Takes a path in the folder that no file has yet, by putting an empty file there. */
export async function takeFreePath(folder: string, name: string): Promise<string> {
  const { name: stem, ext } = path.parse(name)
  for (let number = 0; ; number++) {
    const free = path.join(folder, number === 0 ? name : `${stem} (${number})${ext}`)
    try {
      await (await open(free, 'wx')).close()
      return free
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
    }
  }
}
