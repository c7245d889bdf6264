// Checks that imports run one way through the house: screens know the engine through `api` alone, nothing below names what stands above.
import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'

const root = path.resolve(import.meta.dirname, '..')

// What each floor may import besides itself. `parts` narrows a floor to some of its folders.
const floors = {
  api: [],
  buildAssets: [],
  'emoji-data': [],
  engine: ['api'],
  'engine/schema': ['api'],
  'engine/runtime': ['api', 'engine/schema'],
  gateway: ['api', 'engine/schema', 'engine/runtime'],
  app: ['api', 'buildAssets', 'emoji-data'],
  ui: ['app', 'api', 'buildAssets', 'emoji-data'],
  features: ['ui', 'app', 'api', 'emoji-data'],
  desktop: ['features', 'ui', 'app', 'api', 'buildAssets'],
}

// The start-up alone loads the engine, by a dynamic import.
const exceptions = [{ from: /^app\/start\//, to: /^engine\/facade(\/|$)/, dynamic: true }]

function* sources(folder) {
  for (const entry of readdirSync(path.join(root, folder), { withFileTypes: true })) {
    const file = `${folder}/${entry.name}`
    if (entry.isDirectory()) yield* sources(file)
    else if (/\.(ts|tsx|mjs)$/.test(entry.name) && !/\.(test|bench)\.tsx?$|^test-/.test(entry.name)) yield file
  }
}

const wrong = []
for (const [floor, allowed] of Object.entries(floors)) {
  let files
  try {
    files = [...sources(floor)]
  } catch {
    continue // the floor isn't built yet
  }
  for (const file of files) {
    const text = readFileSync(path.join(root, file), 'utf8')
    for (const match of text.matchAll(/(?:from\s*|import\s*(\()?\s*)(['"])(\.[^'"]+)\2/g)) {
      const target = path.posix.normalize(path.posix.join(path.posix.dirname(file), match[3]))
      const inside = (place) => target === place || target.startsWith(`${place}/`)
      if (inside(floor) || allowed.some(inside)) continue
      if (exceptions.some((rule) => rule.from.test(file) && rule.to.test(target) && (!rule.dynamic || match[1]))) continue
      wrong.push(`${file} imports ${target}`)
    }
  }
}

for (const line of wrong) console.error(`wrong way: ${line}`)
if (wrong.length > 0) process.exit(1)
console.log('All imports run the right way.')
