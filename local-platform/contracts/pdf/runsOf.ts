import bidiFactory from 'bidi-js'

const bidi = bidiFactory()

/** A font sets any text that holds one of these from right to left, whole: its numbers and Latin words too. */
const TURNS_TEXT = /[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Nko}]/u

/** Cuts a line into pieces of one direction. Set one after the other from the left, they read as a browser shows the line. */
export function runsOf(line: string): string[] {
  if (!TURNS_TEXT.test(line)) return [line]
  const embedding = bidi.getEmbeddingLevels(line, 'ltr')
  const runs: { level: number; letters: string[] }[] = []
  for (const index of bidi.getReorderedIndices(line, embedding)) {
    const level = embedding.levels[index] ?? 0
    const letter = line.charAt(index)
    if (runs.at(-1)?.level !== level) runs.push({ level, letters: [] })
    runs.at(-1)?.letters.push((level % 2 === 1 && bidi.getMirroredCharacter(letter)) || letter)
  }
  return runs.map(({ letters }) => {
    const asSeen = letters.join('')
    return TURNS_TEXT.test(asSeen) ? letters.toReversed().join('') : asSeen
  })
}
