import { BrandConfigsStore } from './brand-configs'

/** The service may name the font of the whole page; "default" is the one of the stylesheet. */
export function followFont(): () => void {
  const apply = () => {
    const font = BrandConfigsStore.getState()?.default_font
    const { style } = document.documentElement
    if (typeof font === 'string' && font && font !== 'default') style.setProperty('--default-font-family', font)
    else style.removeProperty('--default-font-family')
  }
  apply()
  return BrandConfigsStore.subscribe(apply)
}
