/** Each person takes some hundredths of a second, and a request must not take a minute. */
const PEOPLE_PER_REQUEST = 500

/**
 * Sends a long list in several requests, one after the other, and returns their answers. If one fails, the people
 * before it are done. `ask` also gets how many there were.
 */
export async function askInParts<One, Answer>(
  people: readonly One[],
  ask: (part: readonly One[], done: number) => Promise<Answer>,
): Promise<Answer[]> {
  const answers: Answer[] = []
  for (let done = 0; done < people.length; done += PEOPLE_PER_REQUEST)
    answers.push(await ask(people.slice(done, done + PEOPLE_PER_REQUEST), done))
  return answers
}
