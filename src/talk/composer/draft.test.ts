// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { useForm } from '@/lib/form'
import { clearSentText } from './draft'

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
