// Runs before any bundle, so that a dark screen starts dark. The switch in the drawer stores the entry.
try {
  if (localStorage.getItem('night-mode') === 'true') document.documentElement.dataset.night = ''
} catch {
  // Storage is refused by the browser's settings: the page starts light.
}
