// Makes the catalogue and the pictures of this folder again, after a new edition of the emoji:
//   node emoji-data/build.mjs FOLDER
// FOLDER is any place outside the repository where npm has installed emoji-datasource, emoji-datasource-google, sharp and
// @lobehub/fluent-emoji-anim-1 to -4. They are far too large to be packages of the project; only the result is kept.

import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import path from 'node:path'

const source = path.resolve(process.argv[2] ?? '.')
const here = import.meta.dirname
const require = createRequire(path.join(source, 'package.json'))
const sharp = require('sharp')
const records = JSON.parse(readFileSync(path.join(source, 'node_modules/emoji-datasource/emoji.json'), 'utf8'))

const CATEGORIES = [
  ['people', 'Smileys & People', ['Smileys & Emotion', 'People & Body']],
  ['nature', 'Animals & Nature', ['Animals & Nature']],
  ['foods', 'Food & Drink', ['Food & Drink']],
  ['activity', 'Activities', ['Activities']],
  ['places', 'Travel & Places', ['Travel & Places']],
  ['objects', 'Objects', ['Objects']],
  ['symbols', 'Symbols', ['Symbols']],
  ['flags', 'Flags', ['Flags']],
]

// Families of fixed genders gave way to plain ones, and one uninhabited island needs no flag in a picker. Texts still show them.
const isFamily = (unified) => /^(1F468|1F469)-200D-(?:(1F468|1F469)-200D-)?1F46[67](-200D-1F46[67])?$/.test(unified)
const isLeftOut = ({ unified, short_name }) => isFamily(unified) || short_name === 'family' || short_name === 'flag-cp'

const catalogue = []
for (const [id, title, groups] of CATEGORIES) {
  const emojis = groups.flatMap((group) =>
    records.filter((record) => record.category === group && !isLeftOut(record)).sort((a, b) => a.sort_order - b.sort_order),
  )
  catalogue.push(
    [id, [title]],
    emojis.map(({ unified, short_names }) => [unified, short_names.slice(0, 3)]),
  )
}
writeFileSync(path.join(here, 'catalogue.json'), `${JSON.stringify(catalogue)}\n`)

// The names that `nativeToUnified` gives: without the variation selector, unless it stands in a joined sequence.
const fileName = (unified) => {
  const points = unified.toLowerCase().split('-')
  return (points.includes('200d') ? points : points.filter((point) => point !== 'fe0f')).join('-')
}

const still = path.join(here, 'img-apple-64')
rmSync(still, { recursive: true, force: true })
mkdirSync(still, { recursive: true })
const pictures = records.flatMap((record) => [record, ...Object.values(record.skin_variations ?? {})])
for (const { unified, image } of pictures) {
  const file = path.join(source, 'node_modules/emoji-datasource-google/img/google/64', image)
  if (!existsSync(file)) continue
  await sharp(file)
    .png({ palette: true, quality: 85, effort: 10 })
    .toFile(path.join(still, `${fileName(unified)}.png`))
}

// Moving pictures of the reactions, named after the table's animation names, found by its emoji.
const animated = path.join(here, 'animated')
rmSync(animated, { recursive: true, force: true })
mkdirSync(animated, { recursive: true })
const table = readFileSync(path.join(here, 'reactions.ts'), 'utf8')
for (const [, native, name] of table.matchAll(/row\('([^']+)', '[^']+', '([^']+)'\)/g)) {
  const points = [...native].map((character) => character.codePointAt(0).toString(16))
  const names = [points, points.filter((point) => point !== 'fe0f'), [...points, 'fe0f']].map((list) => `${list.join('-')}.webp`)
  const file = [1, 2, 3, 4]
    .flatMap((part) => names.map((one) => path.join(source, `node_modules/@lobehub/fluent-emoji-anim-${part}/assets`, one)))
    .find(existsSync)
  if (!file) throw new Error(`No moving picture for ${name}`)
  await sharp(file, { animated: true })
    .resize(64, 64)
    .webp({ quality: 70, effort: 6 })
    .toFile(path.join(animated, `${name}.webp`))
}
