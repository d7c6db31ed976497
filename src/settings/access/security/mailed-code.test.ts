/*
 * Checks that useMailedCode ties a lost answer to the address it was sent for. The service is
 * replaced by stubs: the first redeem fails with a network error, and so does findDone until
 * isHeard is set.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { defineComponent, ref } from 'vue'
import { RequestError } from '@/lib/requests/request-error'
import { useMailedCode, type MailedCode } from './useMailedCode'

test('if the answer for one address was lost, another address does not count as verified', async () => {
  const address = ref('lin@strivon.example')
  const redeemed: string[] = []
  let isHeard = false
  const done: string[] = []
  let proof!: MailedCode
  mount(
    defineComponent(() => {
      proof = useMailedCode({
        kind: 'email',
        address: () => address.value,
        texts: { 'verification-code-invalid': '验证码错误' },
        mail: async () => ({ code: 200, data: null }),
        mailed: () => '',
        async redeem() {
          redeemed.push(address.value)
          if (redeemed.length === 1) throw new RequestError('network')
          // The second address is refused, so a call of done could only come from the first
          // address's answer.
          return { code: 400, msg: 'verification-code-invalid', data: '' }
        },
        failed: '验证失败',
        // The first code was redeemed, though its answer was lost.
        async findDone() {
          if (!isHeard) throw new RequestError('network')
          return { code: 200, data: redeemed[0]! }
        },
        done: (answer) => void done.push(answer),
      })
      return () => null
    }),
  )
  await proof.confirm()
  const [lost, another] = [address.value, 'yu@strivon.example']
  address.value = another
  // From here on findDone would report the first address as verified, so it must not be believed
  // for the second.
  isHeard = true
  await proof.confirm()
  expect([redeemed, done]).toEqual([[lost, another], []])
})
