/*
 * Switches the `sectNames` preference and checks that the same lookups, made once by
 * `useSectTerms`, follow it.
 */
import { expect, test } from 'vitest'
import { setDisplayPreference } from '@/lib/account/preferences'
import { describeSectTerm, useSectTerms } from './vocabulary'

test('teams and roles have the names, themed or plain, that the runner chose', () => {
  const terms = useSectTerms()
  const words = () => [
    terms.name('sect'),
    terms.outsider('sect'),
    terms.roleName('群主'),
    terms.roleName('长老'),
    terms.notificationTitle('团队邀请'),
    terms.notificationTitle('周日一起跑吗'),
  ]
  // Null means no choice, which gives the plain names.
  setDisplayPreference('sectNames', null)
  expect(words()).toEqual(['团队', '团队', '群主', '长老', '团队邀请', '周日一起跑吗'])

  terms.setPlain(false)
  // 长老 stays because only plain role words are translated, and the last title because it isn't the
  // system's.
  expect(words()).toEqual(['门派', '门派（团队）', '掌门', '长老', '门派邀请', '周日一起跑吗'])
  terms.setPlain(true)
  expect(terms.plain.value).toBe(true)
})

test('a themed word is explained by its plain one', () => {
  expect(describeSectTerm('stamina')).toMatchObject({ title: '体力', subtitle: '原名「体力储备」' })
})
