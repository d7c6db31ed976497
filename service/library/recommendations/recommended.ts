import type { TeamRecommendItem } from '../../../src/lib/api/library.ts'
import { people, personCard } from '../../people.ts'
import type { World } from '../../world.ts'
import type { Reader } from '../own/uploads.ts'
import { thoughtsFor } from '../thoughts/thoughts.ts'

/**
 * Books and chapters that runners recommend to their teams, each a thought with `isRecommendation`. A recommendation is
 * listed only while its author and the reader are both in the team.
 */

/** What others recommend to the reader, the newest first, with the teams through which it comes */
export const recommendationsFor = (world: World, { userId, teams }: Reader) =>
  thoughtsFor(world, userId).flatMap(
    ({ id, authorId, book, chapter, body, teamIds, createdAt, ...thought }) => {
      if (!thought.isRecommendation || !book || authorId === userId) return []
      const through = teams.filter((team) => teamIds.includes(team.id) && team.members.has(authorId))
      return through.length ? [{ id, authorId, book, chapter, note: body, teamIds, createdAt, through }] : []
    },
  )

type Heard = ReturnType<typeof recommendationsFor>[number]

/** One item for each team through which a recommendation comes */
export const recommendationItems = (world: World, heard: readonly Heard[]): TeamRecommendItem[] =>
  heard.flatMap(({ id, authorId, book, chapter, note, createdAt, through }) => {
    const person = people(world).get(authorId)
    if (!person) return []
    const { nickname, avatarObject } = personCard(person)
    return through.map(({ name }) => ({
      recommenderId: authorId,
      recommenderName: nickname,
      recommenderAvatar: avatarObject,
      teamName: name,
      book: book.title,
      bookTitle: book.title,
      chapter,
      chapterTitle: chapter === null ? null : book.chapters[chapter]!.title,
      note,
      createdAt,
      thoughtId: id,
    }))
  })

/** A runner can recommend each book only once. */
export const hasRecommended = (world: World, userId: number, title: string) =>
  thoughtsFor(world, userId).some(
    ({ authorId, book, isRecommendation }) =>
      isRecommendation && authorId === userId && book?.title === title,
  )
