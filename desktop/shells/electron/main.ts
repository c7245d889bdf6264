import path from 'node:path'
import { app } from 'electron'
import { startHost } from '../../host'
import { electronShell, prepareElectron } from './shell'

// Beside this script, in the program's folder, stand the page and the brand's pictures.
const beside = (name: string) => path.join(import.meta.dirname, name)

prepareElectron()
const name = app.isPackaged ? app.getName() : process.env.WHITEBRAND || 'Tavrune'
startHost(electronShell(name, beside('preload.cjs')), {
  name,
  icons: beside('buildAssets'),
  updateKey: import.meta.env.VITE_UPDATE_KEY,
  pages: async () => beside('page'),
}).catch((error) => {
  console.error(error)
  app.exit(1)
})
