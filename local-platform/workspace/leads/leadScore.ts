const FULL_STAY_SECONDS = 45 * 60

/** What somebody did in a session, with a score from 0 to 100: staying earns up to 70 points, each question 15. */
export function describeEngagement(timeInSession: number, questionsAsked: number) {
  const points = 70 * Math.min(1, timeInSession / FULL_STAY_SECONDS) + 15 * Math.min(2, questionsAsked)
  return { timeInSession, questionsAsked, engagementScore: Math.round(points) }
}
