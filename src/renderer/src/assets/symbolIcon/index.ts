import sprite from './sprite.svg?raw'

/** Puts the symbols into the page. A view draws one with `<svg><use href="#icon-save-all" /></svg>`. */
export function insertSymbols(): void {
  document.body.insertAdjacentHTML('afterbegin', sprite)
}
