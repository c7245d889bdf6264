// Vouches for an update: `npx tsx scripts/sign-update.ts FOLDER KEY`. KEY is a file with the maker's private key; where there is none a new
// one is made. Builds made with VITE_UPDATE_KEY set to the key that is printed take no other updates.
import { generateKeyPairSync } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { digestFile } from '../desktop/fetch-file'
import { publicKeyOf, signUpdate } from '../desktop/signed-updates'
import { updateAddress } from '../desktop/updates'

const [folder, keyFile] = process.argv.slice(2)
if (!folder || !keyFile) throw new Error('Name the folder of the update and the file of the key')
if (!existsSync(keyFile))
  writeFileSync(keyFile, generateKeyPairSync('ed25519').privateKey.export({ type: 'pkcs8', format: 'pem' }), { mode: 0o600 })
const privateKey = readFileSync(keyFile, 'utf8')
const place = path.join(folder, 'manifest.json')
const manifest = JSON.parse(readFileSync(place, 'utf8')) as { version: string; file: string }
const file = path.posix.basename(new URL(updateAddress(`http://x/${manifest.file}`)).pathname)
const sha256 = await digestFile(path.join(folder, file), 'sha256')
const signature = signUpdate({ version: manifest.version, file, sha256 }, privateKey)
writeFileSync(place, `${JSON.stringify({ ...manifest, sha256, signature }, null, 2)}\n`)
console.log(`Version ${manifest.version} is signed. VITE_UPDATE_KEY=${publicKeyOf(privateKey)}`)
