/*
 * Runs a newcomer through imports and profile changes to check that profile, plan and runs agree
 * on one threshold, and that forecasts respect times already achieved. Both tests use the same
 * helpers on a service of their own, so that what is known about the runner comes from the test's
 * own steps.
 */
import { expect, test } from 'vitest'
import type { AthleteProfile } from '../../src/lib/api/profile.ts'
import type { TrainResultItem } from '../../src/lib/api/records.ts'
import { shiftDateKey } from '../../src/lib/time.ts'
import { raceForecast } from '../../src/training/races/forecast.ts'
import { fitFile } from '../../tests/support/activity-files.ts'
import { importRuns } from '../../tests/support/imported.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'
import { anchorOf } from '../plan-maker/paces.ts'
import { sampleId, todayOf } from '../people.ts'
import { planRunnerFor } from '../plans/runner.ts'

async function beginner() {
  const service = await startOwnService()
  const { world } = service
  const call = clientFor(service, 'newcomer')
  const today = todayOf(world, sampleId.newcomer)
  // Imports a run that began at 7:00 China time, `pace` being in seconds per kilometre, and
  // returns the id under which `seen` can look it up.
  const run = async (daysAgo: number, km: number, pace: number) => {
    const start = new Date(`${shiftDateKey(today, -daysAgo)}T07:00:00+08:00`)
    const [item] = await importRuns(call, { [`${daysAgo}.fit`]: fitFile({ start, km, pace }) })
    return item!.trainData!.trainResult.id
  }
  const seen = async (id: number) => {
    const { data } = await call<TrainResultItem>('GET', `/statistic/train/${id}`)
    return { lt2: data.loadProfile!.lt2_pace_sec_per_km as number, zone: data.summary!.dominantZone }
  }
  const planned = () =>
    anchorOf(planRunnerFor(world, sampleId.newcomer, { weeklyTrainableDays: 4 })).threshold
  const profile = async () => (await call<AthleteProfile>('GET', '/ai/athlete-profile')).data
  const save = (changes: AthleteProfile) => call('PUT', '/ai/athlete-profile', changes)
  return { run, seen, planned, profile, save }
}

test('profile, plan and imported runs base their zones on the same threshold, and a new threshold changes them all', async () => {
  const { run, seen, planned, profile, save } = await beginner()
  const easy = await run(9, 6, 430)
  // Nothing else is known about the newcomer, so this run is taken for an easy one.
  expect(await seen(easy)).toEqual({ lt2: planned(), zone: 'Z2' })
  // A threshold estimated from easy running is enough for zones, but a rating needs a threshold
  // pace or a race time in the profile.
  expect((await profile()).orvPower).toBeNull()

  // Both runs are at 430 s/km, so only the threshold moves them between zones. With 372, Z2
  // reaches from about 480 to 420 and includes them; with 410, it ends at about 463, so they are
  // in Z3; with 320, it starts at about 413, so they are in Z1.
  for (const [changes, lt2, zone] of [
    [{ personalBests: { '10k': '1:00:50' } }, 372, 'Z2'],
    [{ lactateThreshold: { pace: '6:50' } }, 410, 'Z3'],
    [{ lactateThreshold: { pace: '5:20' } }, 320, 'Z1'],
  ] as const) {
    await save(changes)
    // The remainders are 1, 4 and 5, so each run gets a day of its own, none of them that of the
    // first run nine days ago.
    const later = await run(lt2 % 7, 5, 430)
    expect([await seen(easy), await seen(later), planned()]).toEqual([{ lt2, zone }, { lt2, zone }, lt2])
    expect((await profile()).orvPower).toMatchObject({
      lt2_pace_sec_per_km: lt2,
      pace_bands: { Z2: { slow_s: expect.closeTo(lt2 * 1.29, 0), fast_s: expect.closeTo(lt2 * 1.13, 0) } },
    })
  }
})

test('no race forecast is slower than a personal best or a recent run over the same distance', async () => {
  const { run, profile, save } = await beginner()
  await save({ personalBests: { '5k': '31:00' } })
  expect(raceForecast((await profile()).orvPower, 5)).toBeLessThanOrEqual(31 * 60)
  const expected = raceForecast((await profile()).orvPower, 10)!
  // At least 3 s/km faster than forecast makes at least 30 seconds over 10 km. If 3900 were
  // expected, the run would take about 3870.
  await run(3, 10, Math.floor(expected / 10) - 3)
  expect(raceForecast((await profile()).orvPower, 10)).toBeLessThanOrEqual(expected - 30)
})
