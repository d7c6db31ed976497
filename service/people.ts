import type { ObjectRef } from '../src/lib/api/records.ts'
import { DEFAULT_TIME_ZONE, toDateKey, type DateKey } from '../src/lib/time.ts'
import { worldPart, type World } from './world.ts'

/** A person's own record, as their client receives it. Others see `personCard`. */
export interface Person {
  id: number
  /** The account's name, for signing in */
  name: string
  nickname: string
  email: string
  emailVerified: boolean
  gender: 'MALE' | 'FEMALE' | ''
  timezone: string
  createdAt: string
  avatarObject: ObjectRef | null
  coachTone: string
}

export const SAMPLE_PASSWORD = 'strivon-sample'

/**
 * Nickname, gender and for how many days the account has existed. Ids follow the order and must stay, so add people
 * at the end.
 */
const cast = {
  runner: ['林越', 'FEMALE', 1130],
  veteran: ['程远山', 'MALE', 3680],
  newcomer: ['何晓', 'FEMALE', 0],
  captain: ['周遥', 'MALE', 1900],
  admin: ['小满在路上', 'FEMALE', 1420],
  member: ['陈一鸣', 'MALE', 760],
  friend: ['沈南星', 'FEMALE', 980],
  stranger: ['顾平', 'MALE', 640],
  // The runner's other teammates
  ouyang: ['欧阳若彤', 'FEMALE', 820],
  alexander: ['Alexander 王', 'MALE', 410],
  gaoming: ['高明', 'MALE', 1150],
  suxiaobei: ['苏小北', 'FEMALE', 530],
  liangdong: ['梁栋', 'MALE', 1310],
  hemiao: ['何苗', 'FEMALE', 290],
  songzhixing: ['宋知行', 'MALE', 1040],
  tangguo: ['唐果', 'FEMALE', 350],
  qinchuan: ['秦川', 'MALE', 1620],
  luoyi: ['罗一', 'MALE', 220],
  yezhiqiu: ['叶知秋', 'FEMALE', 900],
  masiyuan: ['马思远', 'MALE', 700],
  huyang: ['胡杨', 'MALE', 1200],
  guozian: ['郭子安', 'MALE', 480],
  hanxue: ['韩雪', 'FEMALE', 610],
  weilai: ['魏来', 'MALE', 130],
  jiangshan: ['蒋山', 'MALE', 1500],
  duruo: ['杜若', 'FEMALE', 870],
  rentian: ['任天', 'MALE', 95],
  mengxia: ['孟夏', 'FEMALE', 1080],
  // Captains of other teams
  baiye: ['白野', 'MALE', 940],
  jixiaotang: ['季小棠', 'FEMALE', 510],
  fangwen: ['方文', 'FEMALE', 760],
  luke: ['陆可', 'MALE', 430],
  // Checks how the coach answers, and doesn't run
  reviewer: ['许知微', 'FEMALE', 260],
} satisfies Record<string, [nickname: string, gender: Person['gender'], days: number]>

export type SampleName = keyof typeof cast

const FIRST_ID = 1001
const DAY = 86_400_000

/** The ids by name, such as `sampleId.runner` */
export const sampleId = Object.fromEntries(
  Object.keys(cast).map((name, index) => [name, FIRST_ID + index]),
) as Record<SampleName, number>

export const people = worldPart('people', (world) => {
  const now = world.now().getTime()
  const persons = Object.entries(cast).map(([name, [nickname, gender, days]]): Person => ({
    id: sampleId[name as SampleName],
    name,
    nickname,
    email: `${name}@strivon.example`,
    emailVerified: days > 0,
    gender,
    timezone: name === 'stranger' ? 'Europe/Berlin' : 'Asia/Shanghai',
    createdAt: new Date(now - days * DAY).toISOString(),
    avatarObject: null,
    coachTone: '',
  }))
  return new Map(persons.map((person) => [person.id, person]))
})

/** Deleted accounts get the default, because other people's records may still refer to them. */
export const timeZoneOf = (world: World, userId: number) =>
  people(world).get(userId)?.timezone ?? DEFAULT_TIME_ZONE
export const todayOf = (world: World, userId: number): DateKey =>
  toDateKey(world.now(), timeZoneOf(world, userId))

/** Finds somebody by account name or e-mail address. */
export function personNamed(world: World, nameOrEmail: string): Person | undefined {
  const wanted = nameOrEmail.trim().toLowerCase()
  return [...people(world).values()].find(
    ({ name, email }) => name.toLowerCase() === wanted || email.toLowerCase() === wanted,
  )
}

export const isEmail = (text: unknown): text is string =>
  typeof text === 'string' && text.length <= 254 && /^\S+@\S+\.\S+$/.test(text.trim())

export function addPerson(world: World, details: Pick<Person, 'name' | 'nickname' | 'email' | 'gender'>) {
  const everyone = people(world)
  const person: Person = {
    ...details,
    id: nextId(world).id++,
    emailVerified: false,
    timezone: 'Asia/Shanghai',
    createdAt: world.now().toISOString(),
    avatarObject: null,
    coachTone: '',
  }
  everyone.set(person.id, person)
  return person
}

/** Ids are never reused, or a new account would get what a deleted one has left behind. */
const nextId = worldPart('next-person-id', () => ({ id: FIRST_ID + Object.keys(cast).length }))

/** The part of a person's record that others get */
export const personCard = ({ id, name, nickname, gender, avatarObject }: Person) => ({
  id,
  name,
  nickname,
  gender,
  avatarObject,
})
