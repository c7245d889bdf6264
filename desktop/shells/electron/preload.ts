import { contextBridge, ipcRenderer, webUtils } from 'electron'
import type { HostBridge } from '../../../app/host'

type Listener = Parameters<HostBridge['listen']>[0]

// All that the page gets of this machine: named messages, which the host checks.
const listeners = new Set<Listener>()
ipcRenderer.on('host', (_, ...message: Parameters<Listener>) => {
  for (const listener of [...listeners]) listener(...message)
})

const bridge: HostBridge = {
  platform: process.platform as HostBridge['platform'],
  send: (name, args) => ipcRenderer.send('host', name, args),
  keepOwn(file, id) {
    // Empty for what the page made itself.
    const path = webUtils.getPathForFile(file)
    if (path) ipcRenderer.send('own file', id, path)
  },
  listen(listener) {
    listeners.add(listener)
    return () => listeners.delete(listener)
  },
}
contextBridge.exposeInMainWorld('host', bridge)
