/*
 * Mounts the prompt card beside a small output that lists today's planned sessions, to show that
 * an answer in the card refreshes training data read elsewhere on the page.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { defineComponent, h } from 'vue'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import { todayKey } from '@/lib/time'
import { useTraining } from '@/training/reading'
import { emptyProfileForm } from '../form'
import PaceAnchorPromptCard from './PaceAnchorPromptCard.vue'

test('once the runner confirms a best time, planned sessions are read again, because their paces follow from it', async () => {
  const service = await startService()
  await signPageInAs('member')
  const view = mount(
    defineComponent(() => {
      const { training } = useTraining(() => ({ dateFrom: todayKey(), dateTo: todayKey() }))
      const names = () => training.value?.soloTrainSets.map(({ details }) => details?.name).join()
      // The dots stand for sessions that aren't read yet, an empty text for a day without any.
      // Waiting for the empty text below ensures that the first read is over; otherwise it could
      // pick up the new session by itself.
      return () => [h(PaceAnchorPromptCard, { form: emptyProfileForm() }), h('output', names() ?? '…')]
    }),
  )
  const shown = () => view.get('output').text()
  const confirm = () => view.findAll('button').find((button) => button.text() === '设为10 公里成绩')
  await expect.poll(confirm).toBeTruthy()
  await expect.poll(shown).toBe('')

  // Stands for any change of the sessions at the service
  const session = { date: todayKey(), details: { setType: 'SINGLE', activityType: 'RUN', name: '新配速' } }
  // The page isn't told about this session, so its name can appear only after another read.
  await clientFor(service, 'member')('POST', '/schedule/trainset', session)
  await confirm()!.trigger('click')
  await expect.poll(shown).toBe('新配速')
  view.unmount()
  await signPageOut()
})
