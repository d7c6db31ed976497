/*
 * Checks that a code field leaves full-width digits alone during composition and then reports them
 * as ASCII digits.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import CodeInput from './CodeInput.vue'

test('full-width digits of an input method are accepted once it has finished composing', async () => {
  const code = mount(CodeInput, { props: { modelValue: '', label: '验证码' } })
  const field = code.get('input')
  field.element.value = '１２３４５６'
  await field.trigger('input', { isComposing: true })
  // Neither rewritten nor reported yet, though six digits are there.
  expect([field.element.value, code.emitted('complete')]).toEqual(['１２３４５６', undefined])
  await field.trigger('compositionend')
  expect(code.emitted('complete')).toEqual([['123456']])
})
