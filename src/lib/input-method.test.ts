// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { keepKeysForInputMethod } from './input-method'

// Code 229 decides for Enter, not `isComposing`, which differs between the first two rows. The
// letter has 229 too, but passes because only Escape and Enter are held back.
test.each([
  [
    'Enter that ends a word does nothing else, as Chrome reports it',
    { key: 'Enter', keyCode: 229, isComposing: true },
    false,
  ],
  ['Enter that ends a word does nothing else, as Safari reports it', { key: 'Enter', keyCode: 229 }, false],
  ['Enter after the word reaches the page', { key: 'Enter', keyCode: 13 }, true],
  [
    'Enter after a Latin word reaches the page, as Android reports it',
    { key: 'Enter', keyCode: 13, isComposing: true },
    true,
  ],
  ['letters of a word reach the page', { key: 'a', keyCode: 229, isComposing: true }, true],
])('%s', (_, key, isSeen) => {
  keepKeysForInputMethod()
  let seen = false
  // The listener under test captures on the window, so it runs before this one on the body and can
  // stop the key.
  document.body.addEventListener('keydown', () => (seen = true), { once: true })
  document.body.dispatchEvent(new KeyboardEvent('keydown', { ...key, bubbles: true }))
  expect(seen).toBe(isSeen)
})
