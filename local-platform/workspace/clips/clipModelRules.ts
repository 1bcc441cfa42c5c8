/*
 * Answers the clip features' model requests by fixed rules, using the text of the prompt and no
 * model. A rule is chosen by the fields that the answer must have, and its function picks lines
 * out of the prompt by their labels or shape. These labels must match the wording of the prompts
 * exactly: if one changes there, its value is simply empty here.
 */
import { type AnyRecord, recordOf } from '@protocol/fields'
import { capitalize } from '../../../protocol/fields'
import type { ModelRule } from '../../services/integrations/answerModelRequest'
import { subjectsOf } from '../recordings/words/writeNotes'

const MOMENT_COUNT = 5
const MOMENT_SECONDS = 15
const LONGEST_TITLE = 79
/** Signs that a line is worth a clip: a number, a decision or a finding. */
const SIGNALS = [
  /\d|\b(two|three|four|five|ten|twice|half|percent)\b/i,
  /\b(decided|agreed|won|cut|grew|doubled|learned|found)\b/i,
  /\b(because|matters|important|secret|best|never|more than)\b/i,
]

const tagsOf = (text: string, most: number) => [...new Set(subjectsOf(text))].slice(0, most)

/** What follows a label at the start of a line of the prompt. */
const valueOf = (prompt: string, label: string) =>
  prompt
    .split('\n')
    .findLast((line) => line.startsWith(label))
    ?.slice(label.length)
    .trim() ?? ''

/** The first words of a text that fit. */
function shorten(text: string, longest: number): string {
  if (text.length <= longest) return text
  const start = text.slice(0, longest)
  // Cuts at the last space, but keeps at least half of the limit. A single word of 200 characters
  // with a limit of 100 becomes 50 characters and an ellipsis. The result with its ellipsis stays
  // within the limit.
  return `${start.slice(0, Math.max(start.lastIndexOf(' '), longest / 2))}…`
}

function readSpokenLines(prompt: string) {
  return prompt.split('\n').flatMap((line) => {
    // Reads lines such as `[42s] Name: words`, where the name is optional. Lines of other shapes
    // and remarks under 12 characters are skipped.
    const [, at, said = ''] = /^\[(\d+)s\] (?:[^:]{1,60}: )?(.+)/.exec(line) ?? []
    if (!at || said.length < 12) return []
    // Each kind of signal adds 1 and the length adds at most 1. A line of 60 characters with two
    // signals is worth 2.5. Length alone cannot make up for a missing signal.
    const worth = SIGNALS.filter((signal) => signal.test(said)).length + Math.min(said.length, 120) / 120
    return { at: Number(at), said, worth }
  })
}

/** The lines that say most, each far enough from the others to begin a clip of its own. */
function findMoments(prompt: string) {
  const lines = readSpokenLines(prompt)
  const chosen: typeof lines = []
  // Goes from the best line down, so a weaker line gives way to a better one nearby. If 40s is
  // chosen, a line at 50s is dropped, but one at 55s may stay. Sorting makes a copy, because the
  // search for a description below needs `lines` in the order of the prompt.
  for (const line of lines.toSorted((one, other) => other.worth - one.worth)) {
    if (chosen.length < MOMENT_COUNT && chosen.every(({ at }) => Math.abs(at - line.at) >= MOMENT_SECONDS))
      chosen.push(line)
  }
  // The description is the next line spoken within the clip's 15 seconds, or the quote itself if
  // there is none. The clips are in order of worth, so the scores fall from 10 to 6 at most.
  const clips = chosen.map(({ at, said }, index) => ({
    title: shorten(said.replace(/\.$/, ''), LONGEST_TITLE),
    description: shorten(
      lines.find((next) => next.at > at && next.at < at + MOMENT_SECONDS)?.said ?? said,
      149,
    ),
    start_time: at,
    end_time: at + MOMENT_SECONDS,
    transcript_quote: said,
    tags: tagsOf(said, 4),
    virality_score: 10 - index,
  }))
  return { clips, summary: 'Lines with a figure, a decision or a finding come first.' }
}

/** All titles are accepted, because they were made from the words of their clips. */
const reviewMoments = (prompt: string) => ({
  verdicts: [...prompt.matchAll(/^Clip (\d+):$/gm)].map(([, index]) => ({
    clip_index: Number(index),
    support_score: 9,
  })),
})

const PLATFORM_VOICES = [
  { id: 'youtube', lead: 'Explained', tags: ['shorts', 'howto'], cta: 'Subscribe for the full session.' },
  { id: 'instagram', lead: 'Behind the scenes', tags: ['reels', 'insight'], cta: 'Save this for later.' },
  {
    id: 'tiktok',
    lead: 'Real talk',
    tags: ['fyp', 'worktok'],
    cta: 'Do you agree? Tell us in the comments.',
  },
  {
    id: 'linkedin',
    lead: 'What we learned',
    tags: ['leadership', 'teams'],
    cta: 'Share this with your team.',
  },
]

/**
 * The keys are lengths in seconds. They are matched against the prompt as `15s`, `30s` and `60s`,
 * and other lengths are ignored.
 */
const HOOKS = new Map([
  [15, 'Opens on the strongest line, with no lead-in.'],
  [30, 'States the problem first, then gives the answer.'],
  [60, 'Sets the scene, builds up and ends on the result.'],
])

/** Every chosen length for every chosen platform, from the start of the source clip. */
function repurpose(prompt: string) {
  const line = (label: string) => valueOf(prompt, label)
  const [start = 0, end = 0] = ['- Start:', '- End:'].map((label) => parseFloat(line(label)))
  const [title, description] = [line('- Title:'), line('- Description:')]
  const platforms = PLATFORM_VOICES.filter(({ id }) => line('Target Platforms:').toLowerCase().includes(id))
  const subjects = tagsOf(`${line('- Tags:')} ${title} ${description}`, 4)
  // Two lengths for three platforms give six variations. A source clip from 10 to 50 seconds ends
  // at 25 for the 15-second version and at 50 for the 60-second one, because a variation must not
  // run past its source.
  const variations = [...HOOKS]
    .filter(([seconds]) => line('Target Durations:').includes(`${seconds}s`))
    .flatMap(([seconds, hook]) =>
      platforms.map(({ id, lead, tags, cta }) => ({
        platform: id,
        duration_target: seconds,
        title: shorten(`${lead}: ${title}`, 100),
        description: shorten(description, 150),
        start_time: start,
        end_time: Math.min(end, start + seconds),
        hashtags: [...subjects, ...tags],
        hook_strategy: hook,
        cta,
      })),
    )
  return { variations }
}

function readClipFigures(prompt: string) {
  // The text before the first `Clip: ` is the introduction and is dropped. Missing or unreadable
  // figures count as 0, so that sorting and sums still work. The result starts with the most
  // viewed clip, and `rank` and `findTrends` rely on this.
  return prompt
    .split(/^Clip: /m)
    .slice(1)
    .map((block) => ({
      title: block.slice(0, block.indexOf('\n')),
      tags: valueOf(block, '  - Tags:').split(', ').slice(0, 10),
      platform: valueOf(block, '  - Platform:'),
      views: Number(valueOf(block, '  - Views:')) || 0,
      completion: parseFloat(valueOf(block, '  - Avg Completion:')) || 0,
    }))
    .toSorted((one, other) => other.views - one.views)
}

/** The three names whose clips have most views, each with the most viewed of them. */
function rank<Clip extends { views: number }>(clips: readonly Clip[], namesOf: (clip: Clip) => string[]) {
  const groups = new Map<string, { name: string; views: number; best: Clip }>()
  for (const clip of clips) {
    for (const name of namesOf(clip)) {
      // The first clip met under a name stays its best one, which is right only while the clips
      // come sorted by views. A clip with several tags adds its views to each: 300 views under A
      // and B and 100 under A alone make 400 for A and 300 for B.
      const { views = 0, best = clip } = groups.get(name) ?? {}
      groups.set(name, { name, best, views: views + clip.views })
    }
  }
  return [...groups.values()].toSorted((one, other) => other.views - one.views).slice(0, 3)
}

function findTrends(prompt: string): AnyRecord {
  const clips = readClipFigures(prompt)
  const [mostViewed] = clips
  // Sorts a copy by completion, which leaves the order by views intact for `rank`.
  const [mostWatched] = clips.toSorted((one, other) => other.completion - one.completion)
  if (!mostViewed || !mostWatched) return {}
  // Without any views the total becomes 1, so the shares come out as 0 instead of dividing by
  // zero.
  const total = clips.reduce((sum, { views }) => sum + views, 0) || 1
  const topics = rank(clips, ({ tags }) => tags.filter((tag) => tag !== 'None'))
  // The engagement score is the share of views on a scale of 10: 300 of 400 views give 7.5. Shares
  // of topics can add up to more than the whole, since clips may have several tags.
  return {
    trending_topics: topics.map(({ name, views }) => ({
      topic: capitalize(name),
      engagement_score: Math.round((views / total) * 100) / 10,
      why_trending: `Clips with this tag have ${views} of your ${total} views.`,
    })),
    platform_insights: rank(clips, ({ platform }) => [platform]).map(({ name, views, best }) => ({
      platform: name,
      best_for: `Clips like ${best.title}`,
      avg_performance: `${Math.round((views / total) * 100)}% of all views`,
    })),
    recommendations: [
      ...topics.slice(0, 1).map(({ name }) => `Cut more clips about ${name}.`),
      `Repurpose ${mostViewed.title} for your other platforms: it has the most views.`,
    ],
    key_patterns: mostWatched.completion
      ? `${mostWatched.title} holds its viewers longest: they watch ${Math.round(mostWatched.completion)}% of it.`
      : '',
  }
}

/** Answers to the clip finder, its review, the repurposing dialog and the trend analysis, made from their prompts. */
export const CLIP_MODEL_RULES: readonly ModelRule[] = [
  { fields: ['clips', 'summary'], answer: ({ prompt }) => findMoments(prompt) },
  { fields: ['verdicts'], answer: ({ prompt }) => reviewMoments(prompt) },
  {
    fields: ['variations'],
    // Needed because room presets also have variations.
    fits: (schema) =>
      'duration_target' in
      recordOf(recordOf(recordOf(recordOf(schema.properties).variations).items).properties),
    answer: ({ prompt }) => repurpose(prompt),
  },
  { fields: ['trending_topics'], answer: ({ prompt }) => findTrends(prompt) },
]
