/** Goes on with what was done on the login that stood in the page before the program was there. */
export function takeEarlyLogin(): void {
  const early = document.getElementById('early-login')
  const page = document.getElementById('tavrune-web-app')
  if (!early || !page) return
  const fields = page.querySelectorAll('input')
  for (const [index, before] of early.querySelectorAll('input').entries()) {
    const field = fields[index]
    if (!field) continue
    if (before.value) {
      // Past React, which else takes it for its own change.
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, before.value)
      field.dispatchEvent(new Event('input', { bubbles: true }))
    }
    if (document.activeElement !== before) continue
    field.focus()
    field.setSelectionRange(before.selectionStart, before.selectionEnd)
  }
  const goOn = () => {
    const { pressed, keys = '' } = early.dataset
    delete early.dataset.pressed // ends the listening to keys
    const button = page.querySelectorAll('button')[Number(pressed)]
    if (!button) return
    button.click()
    for (const key of keys.split('\n')) if (key) window.dispatchEvent(new KeyboardEvent('keydown', { key }))
  }
  // By then the page knows what was typed.
  if (early.dataset.pressed) setTimeout(goOn)
  early.remove()
}
