// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useForm } from '@/lib/form'
import { clearSentText, useDraft } from './draft'

// Each pair is the typed text and what must remain. clearSentText treats the sent words as the
// text's own beginning, so in the second case a single space after them is enough. The third text
// doesn't begin with them and stays whole.
test.each([
  ['收着点', ''],
  [' 收着点 还有那个弯', '还有那个弯'],
  ['那个弯也是', '那个弯也是'],
])(
  'once “收着点” was sent, the typed text “%s” becomes “%s”, and what remains counts as unsaved',
  (text, left) => {
    const form = useForm('line', { text: '' }, { keepsDraft: true })
    form.values.text = text
    clearSentText(form, '收着点')
    expect([form.values.text, form.isChanged.value]).toEqual([left, left !== ''])
  },
)

test('if the device can’t store what is typed, the browser asks before it closes the page, until the text was sent', () => {
  // dispatchEvent returns false once a listener has cancelled the event, so false means that the
  // browser would ask.
  const mayClose = () => dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const setItem = () => {
    throw new DOMException('full', 'QuotaExceededError')
  }
  const place = effectScope()
  const text = place.run(() => useDraft(() => 'question'))!
  text.value = '明天怎么跑'
  expect(mayClose()).toBe(true)
  vi.stubGlobal('sessionStorage', { setItem, getItem: () => null, removeItem() {} })
  text.value = '明天怎么跑？'
  expect(mayClose()).toBe(false)
  // The failed save is still remembered here; closing is allowed again because keepPageWhile's
  // condition also needs a text that isn't empty.
  text.value = ''
  expect(mayClose()).toBe(true)
  place.stop()
})
