// Runs before any bundle, so that a dark screen starts dark and a still one still. Drawer and settings store the entries.
try {
  if (localStorage.getItem('night-mode') === 'true') document.documentElement.dataset.night = ''
  if (localStorage.getItem('animations_enabled') === 'false') document.documentElement.dataset.still = ''
} catch {
  // Storage is refused by the browser's settings: the page starts light.
}
