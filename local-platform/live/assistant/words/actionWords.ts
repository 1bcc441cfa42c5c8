/*
 * Turns the English ways to ask for something in a room into an ordered table of rules. `ask`
 * makes one rule per wording, and `whole` compiles each wording after replacing capitalised
 * shorthands such as WHO with their patterns. The named groups of a match become the action's
 * arguments, unless the rule's `args` builds them. The groups of rules are joined in
 * `ACTION_RULES`, where the first fit wins, so the order of groups and of rules within them
 * decides what a request means. Loose patterns such as "show ..." therefore come last.
 */
import type { AnyRecord } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { capitalize } from '../../../../protocol/fields'
import { answersTo } from '../../../services/integrations/wendro/writePoll'

/** The named groups of a pattern. `who` is a person in the room, `author` the writer of a chat message. */
export type Said = Readonly<Partial<Record<string, string>>>

/** One way to ask for an action of the host's page. */
export interface ActionRule {
  /**
   * Several rules may share one action: each wording makes its own rule, and `set_role` or
   * `laser_pointer` also appear with different fixed arguments.
   */
  action: string
  /**
   * Made by `whole`, so it must fit the request from beginning to end: "unmute Gus" cannot fit
   * "mute WHO". It has no `g` flag, so it keeps no position between requests and can be shared.
   */
  pattern: RegExp
  /** The card's title. Its values are the arguments, `name`, and what a look has found. */
  question: string
  /** Makes the action's arguments. By default they are the pattern's groups. */
  args?: (said: Said) => AnyRecord
  /** Asks the page first which thing the action would touch. */
  looks?: true
  /** Needs no go-ahead when a host asks: it is harmless, and easy to take back. */
  isInstant?: true
  /** Only hosts ask for it, and only the asker hears the answer. */
  isPrivate?: true
  /** It is about the latest chat message, or its author's latest. */
  needsMessage?: true
}

/**
 * Shorthands for patterns. A person's name never begins with an article. Otherwise "the poll" might
 * be taken for somebody.
 */
const SHORTHANDS = {
  WHO: '(?<who>(?!(?:the|an?|this|that|our|all) ).+?)',
  WHOSE: "(?<who>(?!(?:the|an?|this|that|our|all) ).+?)(?:'s|(?<=\\bmy))",
  EVERYONE: "(?:everyone|everybody|all)(?: else| (?:but|except) (?:me|the hosts?))?(?:'s)?",
  MESSAGE: "(?:(?<author>.+?)'s|the|that|this)(?: last| latest)? (?:message|comment|question)",
  COUNT: '\\d+|one|two|three|four|five|six|seven|eight|nine|ten|fifteen|twenty|thirty',
  BREAKOUTS: '(?:the |all |every )?(?:breakout rooms?|breakouts)',
}

/**
 * The order matters, because `countOf` reads a word's value from its position: "three" stands at
 * index 2 and gives 3. A word put in the middle would shift all that follow it.
 */
const NUMBER_WORDS = 'one two three four five six seven eight nine ten'.split(' ')
/**
 * Numbers that do not follow on from ten need their value written out. The values are strings
 * because `Said` holds strings; `countOf` converts them.
 */
const LARGER_NUMBERS: Said = { fifteen: '15', twenty: '20', thirty: '30' }
/**
 * An unknown word has index -1, so the sum is 0 and the right-hand side decides: "fifteen" becomes
 * 15 by the table, and "12" passes through to `Number`. A missing word becomes an empty string and
 * gives 0, which is what `start_breakouts` sends as `minutes` when no time was said.
 */
const countOf = (word = '') =>
  NUMBER_WORDS.indexOf(word.toLowerCase()) + 1 || Number(LARGER_NUMBERS[word.toLowerCase()] ?? word)

/**
 * A pattern for a whole request, in any case. If it ends with free text, such as a message, a last
 * "now" belongs to that.
 */
export const whole = (source: string): RegExp =>
  new RegExp(
    `^(?:${source.replaceAll(/\b[A-Z]{3,}\b/g, (name) => SHORTHANDS[name as keyof typeof SHORTHANDS])})(?: (?:right )?now| for me)?$`,
    'i',
  )

/** The entries of "a, b and c". */
export const splitList = (list = ''): string[] =>
  list
    .split(/\s*(?:,\s*(?:(?:and|or|then)\s+)*|\s(?:and then|and|or|then)\s|\/|->|→)\s*/i)
    .map((entry) => entry.trim())
    .filter(Boolean)

/**
 * What a rule may add to the three things that `ask` takes by position. Leaving those out keeps a
 * shared option set from overwriting the action, pattern or question when it is spread last.
 */
type More = Omit<ActionRule, 'action' | 'pattern' | 'question'>

/** One rule for each way to say it. */
const ask = (action: string, ways: string | string[], question: string, more: More = {}): ActionRule[] =>
  [ways].flat().map((way) => ({ action, pattern: whole(way), question, ...more }))

/**
 * `as const` keeps the value's type at the literal `true`. The flags of `ActionRule` accept
 * nothing wider, so a plain boolean would not compile.
 */
const INSTANT = { isInstant: true } as const
const LOOKS = { looks: true } as const
/**
 * The patterns that use this catch a `person` instead of WHO, so the name goes to the page as it
 * was said: "let Wanda in" gives `person: 'Wanda'` although no Wanda is among the people in the
 * room.
 */
const AT_THE_DOOR = { looks: true, isPrivate: true } as const
const ON_MESSAGE = { needsMessage: true } as const
/**
 * Replaces the default arguments, so groups caught by the pattern do not reach the result of
 * `args`. Each call returns the same object, so whoever receives it must copy it before changing
 * it, or the change would show up in later requests.
 */
const fixed = (args: AnyRecord): More => ({ args: () => args })

/** Words for the room's controls; "allow" and "turn on" switch one on. */
const CONTROL_WORDS = {
  waitingRoomEnabled: 'waiting room|lobby',
  allowGuestChat: '(?:guest )?chat',
  allowGuestScreenShare: '(?:guest )?screen shar(?:e|ing)',
  allowGuestReactions: '(?:guest )?reactions',
  allowGuestRaiseHand: 'raise hand|raising hands|hand raising',
  allowGuestWhiteboard: '(?:guest )?whiteboard',
  allowGuestLaserPointer: 'guest laser pointer',
  allowGuestAnnotate: '(?:guest )?drawing',
  autoAdmitRegistered: 'auto.?admit(?: registered guests)?',
}

/**
 * Gives both word orders for a switch: "turn off the lobby" and "turn the lobby off". They stay
 * two strings, and so two patterns, because a `thing` such as "WHOSE camera" holds a named group,
 * and repeating a group name within one pattern is an error in many engines.
 */
const switching = (isOn: boolean, thing: string) => {
  // The verbs fit only the first word order: "enable the lobby" is understood, "enable" after its
  // object is not.
  const [state, verbs] = isOn ? ['on', 'enable|allow'] : ['off', 'disable|block']
  // `thing` may list alternatives, as in "waiting room|lobby". Its own brackets keep them
  // together; without them the bar would split the whole pattern, and "lobby" alone would match
  // half of it.
  return [
    `(?:(?:turn|switch) ${state}|${verbs}) (?:the )?(?:${thing})`,
    `(?:turn|switch) (?:the )?(?:${thing}) ${state}`,
  ]
}

/**
 * One title serves the switches and the lock rule, so the card does not say which control will
 * change; that stands only in the arguments.
 */
const CHANGE_CONTROLS = text("Change the room's controls?")
/**
 * Only layouts whose spoken name differs from their id are listed. "gallery" and "focus" are
 * missing here and are passed on as they are.
 */
const LAYOUT_IDS: Said = { speaker: 'speaker_top', 'speaker side': 'speaker_side' }

/**
 * The nine entries of `CONTROL_WORDS`, two states and two word orders make 36 rules before the
 * first one written by hand. "guest laser pointer" needs its first word, so that "turn on the
 * laser pointer" is left for `laser_pointer`. `admit_everyone` stands before `admit`, which would
 * take "everyone" for a person's name. These rules also precede the chat rules: "announce to the
 * rooms that lunch is ready" would otherwise be announced to everyone as "the rooms that lunch is
 * ready".
 */
const ROOM_RULES = [
  ...[true, false].flatMap((isOn) =>
    Object.entries(CONTROL_WORDS).map(([control, words]) =>
      ask('room_controls', switching(isOn, words), CHANGE_CONTROLS, fixed({ controls: { [control]: isOn } })),
    ),
  ),
  ask('room_controls', '(?<undo>un)?lock the (?:room|meeting)', CHANGE_CONTROLS, {
    // "unlock the room" catches "un" as `undo` and gives false. "lock the room" leaves `undo`
    // undefined and gives true.
    args: ({ undo }) => ({ controls: { meetingLocked: !undo } }),
  }),
  ask(
    'turn_off_transcription',
    [...switching(false, 'transcription'), 'stop (?:the )?transcri(?:ption|bing)'],
    text('Turn off transcription for the rest of this session?'),
  ),
  ask(
    'set_layout',
    '(?:switch|change|set|go|use)(?: the layout)?(?: to)?(?: the)? (?<name>gallery|speaker side|speaker|focus)(?: view| layout)?',
    text('Change the layout?'),
    {
      ...INSTANT,
      // Patterns ignore case but table keys do not, so the name is lowercased first: "Speaker
      // view" is looked up as "speaker" and gives `speaker_top`.
      args: ({ name = '' }) => ({ layout: LAYOUT_IDS[name.toLowerCase()] ?? name.toLowerCase() }),
    },
  ),
  ask(
    'switch_scene',
    [
      '(?:switch|change|go|cut) to (?:the )?scene (?<scene>.+)',
      '(?:switch|change|go|cut) to (?<scene>.+) scene',
    ],
    text('Switch to the scene "{scene}"?'),
    LOOKS,
  ),
  ask(
    'apply_brand_kit',
    ['(?:apply|use) (?:the )?brand kit (?<brand_kit>.+)', '(?:apply|use) (?<brand_kit>.+) brand kit'],
    text('Apply the brand kit "{brand_kit}"?'),
    LOOKS,
  ),
  ask(
    'set_session_title',
    '(?:rename (?:the|this) (?:session|meeting)(?: to)?|(?:set|change) the title to) "?(?<title>.+?)"?',
    text('Rename the session "{title}"?'),
  ),
  ask(
    'admit_everyone',
    ['let EVERYONE in', '(?:let in|admit) EVERYONE(?: waiting)?'],
    text('Let these guests in?'),
    AT_THE_DOOR,
  ),
  ask(
    'admit',
    ['let (?<person>.+) in', '(?:let in|admit) (?<person>.+)'],
    text('Let {person} in?'),
    AT_THE_DOOR,
  ),
  ask(
    'deny_entry',
    ['turn (?<person>.+) away', '(?:turn away|deny) (?<person>.+?)(?: entry)?'],
    text('Turn {person} away?'),
    AT_THE_DOOR,
  ),
  ask(
    'start_breakouts',
    '(?:open|start|create|make) (?:(?<rooms>COUNT) )?BREAKOUTS(?: for (?<minutes>COUNT) minutes?)?',
    text('Open breakout rooms?'),
    { args: ({ rooms = '2', minutes }) => ({ rooms: countOf(rooms), minutes: countOf(minutes) }) },
  ),
  ask('close_breakouts', '(?:close|end) BREAKOUTS|bring EVERYONE back', text('Close the breakout rooms?')),
  ask(
    'breakout_announce',
    '(?:tell|announce to|message) (?:BREAKOUTS|the rooms)(?: that| to|:|,)? (?<message>.+)',
    text('Send this to every breakout room?'),
  ),
  ask(
    'move_to_breakout',
    '(?:move|send) WHO (?:in)?to (?:breakout )?(?<room>room .+)',
    text('Move {name} to {room}?'),
    LOOKS,
  ),
]

/**
 * Must come before the stage rules. "pause the recording" also fits `pause_media`, and "resume the
 * recording" fits `play_media`, each with "the recording" as the element to act on.
 */
const BROADCAST_RULES = [
  ask(
    'start_recording',
    '(?:start|begin) (?:the |a )?recording(?: (?:this|the) (?:meeting|session|call))?|record (?:this|the)(?: meeting| session| call)?',
    text('Start the recording?'),
  ),
  ask('stop_recording', '(?:stop|end) (?:the )?recording', text('Stop the recording?')),
  ask('pause_recording', 'pause (?:the )?recording', text('Pause the recording?')),
  ask('resume_recording', '(?:resume|continue) (?:the )?recording', text('Resume the recording?')),
  ask('go_live', 'go live|start (?:the )?(?:live ?)?stream(?:ing)?', text('Go live?')),
  ask('stop_live', '(?:stop|end) (?:the )?(?:live ?)?stream(?:ing)?', text('Stop the live stream?')),
  ask('start_webinar', '(?:start|begin) the webinar', text('Start the webinar?')),
  ask('end_webinar', '(?:end|stop) the webinar', text('End the webinar for its audience?')),
  ask(
    'end_meeting',
    'end (?:the|this) (?:meeting|session|call)(?: for EVERYONE)?',
    text('End the meeting for everyone?'),
  ),
]

/**
 * Must come before the person rules, because WHO turns away "all ..." but not "everyone": "mute
 * everyone" would fit "mute WHO" with a person called "everyone". They also precede the chat
 * rules, where "tell everyone to unmute" would be an announcement that reads "unmute".
 */
const EVERYONE_RULES = [
  ask('mute_attendees', 'mute (?:all )?(?:the )?(?:attendees|guests|audience)', text('Mute all attendees?')),
  ask('mute_everyone', 'mute EVERYONE', text('Mute everyone except the hosts?')),
  ask(
    'ask_everyone_to_unmute',
    '(?:ask|let|tell) EVERYONE (?:to )?unmute|unmute EVERYONE',
    text('Let everyone unmute?'),
  ),
  ask('lower_all_hands', 'lower (?:EVERYONE )?(?:the )?(?:raised )?hands', text('Lower all hands?'), INSTANT),
  ask('all_cameras_off', switching(false, 'EVERYONE cameras?'), text("Turn off everyone else's camera?")),
  ask(
    'all_cameras_on',
    switching(true, 'EVERYONE cameras?'),
    text('Ask every guest to turn their camera on?'),
  ),
]

/**
 * Longer wordings stand before the short ones that would swallow them. "remove Gus as co-host"
 * also fits the last rule, with "Gus as co-host" as the name. Since WHO refuses a leading article,
 * "remove the poll" fits nothing here and goes on to `hide_element`. The group precedes the stage
 * rules so that "hide Gus's chat" is about Gus and not about an element called "Gus's chat".
 */
const PERSON_RULES = [
  ask('make_cohost', '(?:make|promote) WHO (?:to |as )?(?:a )?co[- ]?host', text('Make {name} a co-host?')),
  ask('remove_cohost', 'remove WHO as (?:a )?co[- ]?host', text('Take the co-host role from {name}?')),
  ask(
    'set_role',
    'make WHO (?:a )?(?:presenter|speaker)',
    text('Make {name} a presenter?'),
    fixed({ role: 'presenter' }),
  ),
  ask('set_role', 'make WHO (?:an )?attendee', text('Make {name} an attendee?'), fixed({ role: 'attendee' })),
  ask(
    'transfer_host',
    ['make WHO (?:the )?host', 'hand (?:over )?the host role to WHO'],
    text('Hand the host role to {name}?'),
  ),
  ask(
    'bring_on_stage',
    '(?:bring|put|invite) WHO (?:up )?(?:on|onto|to) (?:the )?stage',
    text('Bring {name} on stage?'),
  ),
  ask(
    'send_backstage',
    '(?:send|move|take) WHO (?:backstage|off (?:the )?stage|to the green room)',
    text('Take {name} off stage?'),
  ),
  ask(
    'remove_spotlight',
    '(?:unspotlight|(?:remove|take) the spotlight (?:from|off)) WHO',
    text('Take the spotlight off {name}?'),
    INSTANT,
  ),
  ask('spotlight', 'spotlight WHO', text('Spotlight {name}?'), INSTANT),
  ask(
    'tag_participant',
    'tag WHO as (?:an? )?(?<tag>.+)',
    text("Tag {name} as {category} in everyone's list of people?"),
    { args: ({ tag = '' }) => ({ category: tag.toLowerCase() }) },
  ),
  ask(
    'tag_participant',
    ['(?:clear|remove) WHOSE tag', 'untag WHO'],
    text("Clear {name}'s tag?"),
    fixed({ category: 'none' }),
  ),
  ask('lower_hand', 'lower WHOSE hand', text("Lower {name}'s hand?"), INSTANT),
  ask('mute', 'mute WHO', text('Mute {name}?')),
  ask(
    'ask_to_unmute',
    ['(?:ask|invite|let|tell) WHO (?:to )?(?:unmute|speak)', 'unmute WHO'],
    text('Ask {name} to unmute?'),
  ),
  ask('camera_off', switching(false, 'WHOSE camera'), text("Turn off {name}'s camera?")),
  ask(
    'ask_camera_on',
    [...switching(true, 'WHOSE camera'), 'ask WHO to turn (?:on \\w+ camera|\\w+ camera on)'],
    text('Ask {name} to turn their camera on?'),
  ),
  ask(
    'lock_participant',
    'lock WHOSE controls',
    text("Lock {name}'s mic and camera controls?"),
    fixed({ locked: true }),
  ),
  ask(
    'lock_participant',
    'unlock WHOSE controls',
    text("Unlock {name}'s mic and camera controls?"),
    fixed({ locked: false }),
  ),
  ask('stop_screen_share', 'stop WHOSE (?:screen ?)?shar(?:e|ing)', text("Stop {name}'s screen share?")),
  ask(
    'shadow_ban',
    ['shadow.?ban WHO', 'hide WHOSE (?:chat|messages)'],
    text("Hide {name}'s chat from everyone else?"),
    {
      isPrivate: true,
    },
  ),
  ask('ban_participant', 'ban WHO', text('Remove {name} and block them from coming back?')),
  ask(
    'remove_participant',
    '(?:remove|kick(?: out)?) WHO(?: out| from the (?:meeting|room|call))?',
    text('Remove {name} from the meeting?'),
  ),
]

/**
 * Must come before the person and stage rules: "remove Gus's message" also fits "remove WHO", and
 * "show Gus's comment" fits `show_element`. MESSAGE catches an author only from a possessive, so
 * "pin the message" leaves `author` undefined.
 */
const CHAT_RULES = [
  ask(
    'announce',
    '(?:announce(?: to EVERYONE)?|tell EVERYONE)(?: that| to|:|,)? (?<message>.+)',
    text('Announce this to everyone?'),
  ),
  ask('pin_message', 'pin MESSAGE', text('Pin this message?'), ON_MESSAGE),
  ask('unpin_message', 'unpin MESSAGE', text('Unpin this message?'), ON_MESSAGE),
  ask(
    'feature_comment',
    '(?:feature|show) MESSAGE(?: on stage)?',
    text('Feature this message on stage?'),
    ON_MESSAGE,
  ),
  ask('delete_message', '(?:delete|remove) MESSAGE', text('Delete this message?'), ON_MESSAGE),
  ask(
    'clear_annotations',
    '(?:clear|erase) (?:all )?(?:the )?(?:drawings?|annotations)',
    text('Clear the drawings for everyone?'),
  ),
  ask(
    'release_laser',
    '(?:release|take back) the laser(?: pointer)?|take the laser(?: pointer)? back',
    text('Take the laser pointer back?'),
  ),
  ask(
    'laser_pointer',
    switching(true, 'laser(?: pointer)?'),
    text('Turn the laser pointer on?'),
    fixed({ enabled: true }),
  ),
  ask(
    'laser_pointer',
    switching(false, 'laser(?: pointer)?'),
    text('Turn the laser pointer off?'),
    fixed({ enabled: false }),
  ),
]

/**
 * For steps where the element may go unsaid. "next slide" catches no `element`, so the name in the
 * title can come only from what the look finds.
 */
const STEP = { ...LOOKS, ...INSTANT }

/**
 * The loosest patterns, such as "hide ..." and "play ...", stand here at the end. `quick_poll`
 * comes first among them because "launch a poll about lunch" also fits `show_element`. It accepts
 * "a poll" but not "the poll", which keeps a new poll apart from one that is there already. "clear
 * the stage" is given the same `element` that "take everything off stage" catches by itself.
 */
const STAGE_RULES = [
  ask(
    'quick_poll',
    '(?:(?:make|create|start|run|launch|put|show|add) )?(?:an? )?(?:quick )?poll(?: on(?: the)? stage)?(?: asking| about|:|,)? (?<question>.+?(?:\\?|(?=:| with | options )|$)):?(?: with)?(?: the)?(?: options)?:? ?(?<options>.*)',
    text('Put this poll on stage?'),
    {
      // The question ends at its question mark, before a colon, " with " or " options ", or at the
      // end. "poll: lunch with pizza or sushi" gives the question "Lunch" and the options "Pizza"
      // and "Sushi". If nothing follows the question, `options` is an empty string and `answersTo`
      // derives the answers from the question: "are we ready?" gets "Yes" and "No".
      args: ({ question = '', options }) => ({
        question: capitalize(question),
        options: options ? splitList(options).map(capitalize) : answersTo(question),
      }),
    },
  ),
  ask(
    'next_slide',
    '(?:(?:go to |show )?(?:the )?next slide)(?: (?:of|in) (?<element>.+))?',
    text('Go to the next slide of "{element}"?'),
    STEP,
  ),
  ask(
    'previous_slide',
    '(?:(?:go to |show )?(?:the )?previous slide|go back (?:a|one) slide)(?: (?:of|in) (?<element>.+))?',
    text('Go to the previous slide of "{element}"?'),
    STEP,
  ),
  ask('play_media', '(?:play|resume)(?: (?<element>.+))?', text('Play "{element}"?'), STEP),
  ask(
    'pause_media',
    ['pause (?<element>.+)', 'stop (?<element>(?:the )?(?:video|music|song|track))'],
    text('Pause "{element}"?'),
    STEP,
  ),
  ask('spin_wheel', 'spin(?: (?<element>.+))?', text('Spin "{element}"?'), LOOKS),
  ask('hide_element', 'clear the stage', text('Take these off stage?'), {
    ...LOOKS,
    ...fixed({ element: 'everything' }),
  }),
  ask(
    'hide_element',
    [
      '(?:take|remove) (?<element>.+) (?:off|from) (?:the )?stage',
      'take (?<element>.+) down',
      '(?:hide|take down) (?<element>.+)',
      'remove (?<element>the .+)',
    ],
    text('Take "{element}" off stage?'),
    LOOKS,
  ),
  ask(
    'show_element',
    [
      '(?:put|bring|show) (?<element>.+?) (?:up )?on(?:to)? (?:the )?stage',
      '(?:show|put up|bring up|launch)(?: EVERYONE)? (?<element>.+)',
    ],
    text('Put "{element}" on stage?'),
    LOOKS,
  ),
]

/**
 * The first rule that fits wins. If it names a person who is not in the room, later rules are
 * tried.
 */
export const ACTION_RULES: readonly ActionRule[] = [
  ...ROOM_RULES,
  ...BROADCAST_RULES,
  ...EVERYONE_RULES,
  ...CHAT_RULES,
  ...PERSON_RULES,
  ...STAGE_RULES,
].flat()
