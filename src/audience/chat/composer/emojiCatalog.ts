/*
 * Holds the emojis of the picker and finds them by word. Each category is written as one string,
 * which is split into signs and search words once, when the module loads. The search goes through
 * all categories together. Category names are translated where they are shown, while the search
 * words stay English.
 */
import { text } from '@/lib/language/text'

export interface Emoji {
  /**
   * The picker uses it as the key of a button, so a sign may stand only once in the whole catalog:
   * a search mixes the categories.
   */
  sign: string
  /** English words to find it by. */
  words: string
}

/** Entries are parted by commas: each is the emoji and its words. */
const category = (name: string, entries: string) => ({
  name,
  emojis: entries.split(/,\s*/).map((entry): Emoji => {
    // The first piece is the sign and the rest are its words: "🎂 cake birthday" gives 🎂 and "cake
    // birthday". A comma at the end of a list would add an entry with an empty sign.
    const [sign = '', ...words] = entry.trim().split(/\s+/)
    // The search puts a space before both the entry and the query, so a query matches only from
    // the start of a word: "lau" finds "joy laugh tears", "augh" does not. Several words must
    // follow each other as they do here, like "thumbs up".
    return { sign, words: words.join(' ') }
  }),
})

/**
 * The picker shows the tabs in this order, starts with the first category and puts each one's
 * first emoji on its tab. Words must be in lower case, since only the query is lowered before they
 * are compared.
 */
export const EMOJI_CATEGORIES = [
  category(
    text('Smileys'),
    `😀 grin smile happy, 😄 smile happy, 😁 beam grin, 😅 sweat relief, 😂 joy laugh tears, 🤣 rolling laugh,
    🙂 slight smile, 🙃 upside down, 😉 wink, 😊 blush smile, 😇 angel halo, 🥰 love hearts, 😍 love heart eyes,
    🤩 star struck wow, 😘 kiss, 😋 yum tasty, 😜 tongue wink, 🤗 hug, 🤭 giggle oops, 🤫 quiet shush,
    🤔 think hmm, 🤨 eyebrow doubt, 😐 neutral, 🙄 roll eyes, 😬 grimace awkward, 😌 relieved calm, 😴 sleep tired,
    🤒 sick ill, 🤯 mind blown, 🥳 party celebrate, 😎 cool sunglasses, 🤓 nerd glasses, 😕 confused,
    😮 wow surprise, 😳 flushed, 🥺 please, 😢 sad cry, 😭 sob cry, 😱 scream fear, 😡 angry mad`,
  ),
  category(
    text('Gestures'),
    `👍 thumbs up yes like, 👎 thumbs down no, 👏 clap applause, 🙌 hooray hands, 👋 wave hello bye, ✋ hand stop,
    👌 ok perfect, ✌️ peace victory, 🤞 fingers crossed luck, 🤘 rock horns, 🤙 call, 👈 point left, 👉 point right,
    👆 point up, 👇 point down, 👊 fist bump, 🤝 handshake deal, 🙏 thanks please pray, 💪 strong muscle,
    ✍️ write, 👀 eyes look, 🙋 raise hand question, 🤷 shrug, 🤦 facepalm`,
  ),
  category(
    text('Nature'),
    `🐶 dog, 🐱 cat, 🦊 fox, 🐻 bear, 🐼 panda, 🦁 lion, 🙈 monkey hide, 🦄 unicorn, 🐝 bee, 🦋 butterfly,
    🐢 turtle slow, 🐛 bug, 🌱 seedling grow, 🌳 tree, 🍀 clover luck, 🌹 rose flower, 🌻 sunflower flower,
    🌍 earth world, 🌙 moon night, ☀️ sun, 🌈 rainbow, ⚡ lightning fast, ❄️ snow cold, 🔥 fire hot`,
  ),
  category(
    text('Food'),
    `🍎 apple, 🍌 banana, 🍓 strawberry, 🥑 avocado, 🍕 pizza, 🍔 burger, 🌮 taco, 🍣 sushi, 🍿 popcorn, 🍩 donut,
    🍪 cookie, 🎂 cake birthday, ☕ coffee break, 🍵 tea, 🍻 beer cheers, 🥂 toast cheers`,
  ),
  category(
    text('Objects'),
    `🎉 party celebrate, 🎈 balloon, 🎁 gift, 🏆 trophy win, 🥇 medal first, 🎯 target goal, 🚀 rocket launch,
    💡 idea bulb, 💻 laptop computer, 📱 phone, 🎥 camera video, 🎤 microphone, 🎧 headphones, 🎵 music,
    📣 announce megaphone, 🔔 bell, 📅 calendar date, ⏰ clock time, 📈 chart growth, 📝 note memo, 📌 pin,
    🔗 link, 🔒 lock, 💰 money`,
  ),
  category(
    text('Symbols'),
    `❤️ red heart love, 🧡 orange heart, 💛 yellow heart, 💚 green heart, 💙 blue heart, 💜 purple heart,
    💔 broken heart, 💯 hundred, ✅ check yes done, ❌ cross no, ❓ question, ❗ exclamation, ⚠️ warning, ⭐ star,
    ✨ sparkles, ➕ plus`,
  ),
] as const

/** The emojis that have a word which begins as the query does. */
export const searchEmojis = (query: string): Emoji[] =>
  EMOJI_CATEGORIES.flatMap(({ emojis }) => emojis).filter(({ sign, words }) =>
    ` ${sign} ${words}`.includes(` ${query.trim().toLowerCase()}`),
  )
