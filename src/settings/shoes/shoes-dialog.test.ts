/*
 * Takes the shoe dialog through a lost answer, a refused photo and a retirement, using the real
 * page and a sample service. After each step the test waits for a text that only appears once the
 * dialog has moved on, then compares with what the service has stored.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import RunningShoesDialog from './RunningShoesDialog.vue'

test('a shoe is added only once, even if the answer is lost and the photo refused; retiring a shoe keeps the name that is being typed', async () => {
  const newcomer = clientFor(await startService(), 'newcomer')
  await signPageInAs('newcomer')
  const shoes = async () => (await newcomer('GET', '/shoes')).data
  const dialog = mount(RunningShoesDialog, { props: { open: true } })
  const find = <Kind extends Element>(selector: string) => document.querySelector<Kind>(selector)!
  const press = (text: string) =>
    [...document.querySelectorAll('button')].find((button) => button.textContent.trim() === text)!.click()
  const saysEventually = (text: string) => expect.poll(() => document.body.textContent).toContain(text)

  await saysEventually('暂无跑鞋')
  press('添加跑鞋')
  await saysEventually('新跑鞋')
  // Looked up anew each time, because the dialog may have replaced the input since.
  const name = () => find<HTMLInputElement>('input[maxlength="80"]')
  function call(text: string) {
    name().value = text
    name().dispatchEvent(new Event('input'))
  }
  call('飞马 41')
  const picker = find<HTMLInputElement>('input[type=file]')
  // A file input's `files` can't be set to a plain array, so the property is redefined on this
  // element before `change` is dispatched.
  Object.defineProperty(picker, 'files', {
    value: [new File(['a shoe'], 'shoe.png', { type: 'image/png' })],
  })
  picker.dispatchEvent(new Event('change'))
  await saysEventually('换照片')

  // The shoe is stored but its answer is lost once, and the photo is refused as well. The dialog
  // must find the stored shoe and go on to editing it.
  await newcomer('POST', '/sample/cut', { path: '/shoes', method: 'POST', times: 1 })
  await newcomer('POST', '/sample/refuse', { path: '/shoes/*/photo', msg: 'busy' })
  press('登记跑鞋')
  await saysEventually('保存修改')
  // Matching an array also compares its length, so a second copy of the shoe would fail here.
  expect(await shoes()).toMatchObject([{ name: '飞马 41', defaultShoe: true, photoObject: null }])

  await newcomer('POST', '/sample/behave')
  press('保存修改')
  await saysEventually('现役 1 双')
  expect(await shoes()).toMatchObject([{ name: '飞马 41', photoObject: { caseName: 'shoe' } }])

  press('飞马 41')
  await saysEventually('保存修改')
  call('飞马 42')
  press('退役')
  await saysEventually('恢复穿')
  expect(name().value).toBe('飞马 42')
  dialog.unmount()
  await signPageOut()
})
