/*
 * Mounts the mascot and reads its accessory and mood from the attributes of its root element,
 * while the stored preference and the props change.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { setDisplayPreference } from '@/lib/account/preferences'
import { CoachPipo, useCoachAccessory } from '.'

async function shown(props: InstanceType<typeof CoachPipo>['$props'] = {}) {
  const wrapper = mount(CoachPipo, { props })
  // The drawings come from a dynamic import, so without this wait their text might not be there
  // yet.
  await vi.dynamicImportSettled()
  return wrapper
}

it('the mascot carries what the runner chose, or a stopwatch if no known accessory is stored; the `accessory` prop overrides both', async () => {
  const mascot = await shown()
  const wearingCap = await shown({ accessory: 'cap' })
  const { accessory } = useCoachAccessory()

  // One mounted mascot goes through all three values, so this also shows that it follows later
  // changes. 'trumpet' isn't in `PET_ACCESSORIES` and falls back like null.
  for (const [stored, carried] of [
    [null, 'stopwatch'],
    ['tasuki', 'tasuki'],
    ['trumpet', 'stopwatch'],
  ]) {
    setDisplayPreference('petAccessory', stored)
    await flushPromises()
    expect(accessory.value).toBe(carried)
    expect(mascot.attributes('data-accessory')).toBe(carried)
    expect(mascot.text()).toContain(carried === 'tasuki' ? 'Strivon' : '00:00')
    expect(wearingCap.attributes('data-equipment')).toBe('cap')
  }
})

it('the mascot hovers while `hovering` is set, then returns to its mood', async () => {
  const mascot = await shown({ mood: 'think', hovering: true })
  expect(mascot.attributes()).toMatchObject({ 'data-mood': 'hover', 'data-sustained-hover': '' })
  await mascot.setProps({ hovering: false })
  expect(mascot.attributes('data-mood')).toBe('think')
  expect(mascot.attributes()).not.toHaveProperty('data-sustained-hover')
})
