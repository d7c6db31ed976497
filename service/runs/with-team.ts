import writtenPeople from '../data/people.json'
import writtenTeams from '../data/teams.json'
import type { SignupResponse } from '../../src/lib/api/team-discussion.ts'
import { sampleId, type SampleName } from '../people.ts'
import type { CourseName } from './courses.ts'
import { SAMPLE_RUNNERS } from './runners.ts'
import { cooldownStep, hardStep, jogStep, warmupStep, type Session, type SessionKind } from './sessions.ts'

/** The sessions of the sample teams: who takes part, where and when, and how much each group does */

export interface TeamSession {
  id: number
  teamId: number
  week: number
  weekday: number
  /** HH:MM */
  clock: string
  place: string
  name: string
  text: string
  notes: readonly { from: SampleName; text: string }[]
  participants: readonly SampleName[]
  /** Answers that some members have already given */
  said: readonly (readonly [SampleName, SignupResponse])[]
  /** People who didn't sign up, but whose own run on that day counts as taking part */
  guests: readonly SampleName[]
  /** One for everybody, or one for each group, starting with the fastest */
  versions: readonly { group: string | null; members: readonly SampleName[]; session: Session }[]
  /** Shorter or other sessions for some members */
  changed: Partial<Record<SampleName, Session>>
}

const PLACES: Record<string, { name: string; course: CourseName }> = {
  stadium: { name: '市体育场南门', course: 'track' },
  'lake-pier': { name: '镜湖码头', course: 'lake' },
  'greenway-start': { name: '滨江绿道起点', course: 'riverside' },
  'middle-bridge': { name: '中桥南头', course: 'fromBridge' },
}

/**
 * Repetitions of `metres`, or one distance in kilometres. `times` and `km` have one value for each group, or a single
 * one for everybody.
 */
type Amount = { metres: number; times: number[] } | { km: number[] }

const AMOUNTS: Record<string, Amount> = {
  '501 -3:2': { metres: 400, times: [8, 6, 4] },
  '501 -3:6': { km: [14.2, 14.2, 7.1] },
  '501 -2:2': { metres: 800, times: [5, 4, 3] },
  '501 -1:2': { km: [7] },
  '501 -1:6': { km: [13, 10, 8] },
  '501 0:2': { metres: 1000, times: [6, 4, 3] },
  '501 0:6': { km: [16] },
  '501 1:2': { metres: 400, times: [8, 6, 4] },
  '502 -1:2': { km: [6] },
  '502 0:2': { km: [5] },
  '502 1:2': { km: [6] },
}

/** Members who stay away, or go with their other team */
const ABSENT: Record<string, SampleName[]> = {
  '502 -1:2': ['veteran', 'gaoming', 'tangguo'],
  '501 0:2': ['tangguo'],
  '502 0:2': ['gaoming'],
  '502 1:2': ['gaoming', 'tangguo'],
}
/** 林越 follows her own plan and didn't sign up, but her runs on these days count as taking part. */
const RUNNER_CAME = ['501 -3:2', '501 -3:6']

const CHANGED: Record<string, Partial<Record<SampleName, { name: string; km: number }>>> = {
  '501 0:2': { alexander: { name: '慢跑 4 公里', km: 4 } },
}

const PURPOSES: Partial<Record<SessionKind, [purpose: string, category: string]>> = {
  repeats: ['重复跑', '速度'],
  intervals: ['最大摄氧量间歇', '无氧阈值'],
  long: ['长距离耐力', '有氧'],
}
const EFFORTS: Record<number, number> = { 400: 1.155, 800: 1.085, 1000: 1.07 }

function partsOf(amount: Amount, place: number): Session['parts'] {
  // No single pace suits everybody on an easy run.
  if ('km' in amount) return [{ ...hardStep(amount.km[place]! * 1000, 0.795), pace: null }]
  const { metres, times } = amount
  const rest = metres === 400 ? { role: 'RECOVERY' as const, effort: 0, seconds: 90 } : jogStep(400)
  return [
    warmupStep(2000),
    { times: times[place]!, steps: [hardStep(metres, EFFORTS[metres]!), rest] },
    cooldownStep(1500),
  ]
}

const membersOf = (teamId: number) =>
  writtenPeople.people
    .filter(({ teams }) => teams.some((text) => text.startsWith(String(teamId))))
    .map(({ name }) => name as SampleName)

const written = writtenTeams.teams.flatMap(({ id: teamId, sessions = [], groups = [] }) =>
  sessions.map((session) => ({ ...session, teamId, groups })),
)

export const TEAM_SESSIONS = written.map(({ at, kind, teamId, groups, name, text, notes, ...one }, index) => {
  const { going = [], declined = [] } = one as { going?: SampleName[]; declined?: SampleName[] }
  const [day, clock] = at.split(' ') as [string, string]
  const [week, weekday] = day.split(':').map(Number) as [number, number]
  const key = `${teamId} ${day}`
  const amount = AMOUNTS[key]!
  const { name: place, course } = PLACES[one.place]!
  const participants = membersOf(teamId).filter((person) => {
    const runner = SAMPLE_RUNNERS[person]!
    const trains = week > -runner.weeks && week <= (runner.until ?? Infinity)
    const isAway = ABSENT[key]?.includes(person) || declined.includes(person)
    return person !== 'runner' && trains && !isAway
  })
  const [purpose, category] = PURPOSES[kind as SessionKind] ?? ['有氧基础', '有氧']
  const common = { sport: 'RUN' as const, description: text, course, clock }
  const versionOf = (group: string | null, members: readonly SampleName[], number: number) => ({
    group,
    members,
    session: {
      ...common,
      kind: kind as SessionKind,
      name,
      purpose,
      category,
      parts: partsOf(amount, number),
    },
  })
  const changed = Object.entries(CHANGED[key] ?? {}).map(([person, { name: ownName, km }]) => [
    person,
    {
      ...common,
      description: '',
      kind: 'easy',
      name: ownName,
      purpose: '有氧基础',
      category: '有氧',
      parts: partsOf({ km: [km] }, 0),
    },
  ])
  const isGrouped = ('km' in amount ? amount.km : amount.times).length > 1
  return {
    id: index + 1,
    teamId,
    week,
    weekday,
    clock,
    place,
    name,
    text,
    notes: notes as TeamSession['notes'],
    participants,
    said: [
      ...going.map((person) => [person, 'GOING'] as const),
      ...declined.map((person) => [person, 'DECLINED'] as const),
    ],
    guests: RUNNER_CAME.includes(key) ? ['runner'] : [],
    versions: isGrouped
      ? groups.map((group, number) =>
          versionOf(
            group.name,
            participants.filter((person) => (group.members as string[]).includes(person)),
            number,
          ),
        )
      : [versionOf(null, participants, 0)],
    changed: Object.fromEntries(changed) as TeamSession['changed'],
  } satisfies TeamSession
})

/** What somebody runs with a team on that day: their group's version or their own; null if they don't */
export function teamSessionFor(userId: number, week: number, weekday: number) {
  const isOwn = (person: SampleName) => sampleId[person] === userId
  for (const { id, versions, changed, ...day } of TEAM_SESSIONS) {
    if (day.week !== week || day.weekday !== weekday) continue
    const own = versions.find(({ members }) => members.some(isOwn))
    if (own) return { id, session: changed[own.members.find(isOwn)!] ?? own.session }
  }
  return null
}
