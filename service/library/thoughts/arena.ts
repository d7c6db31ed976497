/*
 * Counts the opinions in public thoughts for the hot topics that have a dispute. Thoughts are
 * first reduced to one per topic and author, and then counted by stance.
 */
import type { ArenaTopic } from '../../../src/lib/api/thoughts.ts'
import type { World } from '../../world.ts'
import { hotTopics, topicCard } from '../books.ts'
import { publicThoughts, type Thought } from './thoughts.ts'

/** Topics on which two books differ, and how many readers hold each opinion. Only a reader's latest opinion counts. */
export function arenaOf(world: World): ArenaTopic[] {
  // A later entry overwrites an earlier one with the same key, so the result depends on
  // `publicThoughts` giving older thoughts before newer ones.
  const latest = new Map<string, Thought>()
  for (const thought of publicThoughts(world))
    if (thought.stance) latest.set(`${thought.topicKey} ${thought.authorId}`, thought)
  // A disputed topic on which nobody has taken a side is still listed, with counts of 0.
  return hotTopics
    .filter(({ key }) => topicCard(key)?.disputes?.length)
    .map(({ key, question, titles }) => {
      const all = [...latest.values()].filter(({ topicKey }) => topicKey === key)
      const count = (wanted: Thought['stance']) => all.filter(({ stance }) => stance === wanted).length
      return {
        topicKey: key,
        question,
        titles,
        stanceACount: count('A'),
        stanceBCount: count('B'),
        stanceDependsCount: count('DEPENDS'),
        totalCount: all.length,
      }
    })
}
