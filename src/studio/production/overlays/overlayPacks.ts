/*
 * Holds ready-made sets of overlays and turns a chosen one into overlays for the room. The sets
 * are templates without an id or visibility; `copyOverlayPack` adds both and lifts the levels
 * above what is already on the stage. With a highest level of 9 there, template levels 15, 12, 8
 * and 5 become 24, 21, 17 and 14, so the pack keeps its own order; on an empty stage they stay as
 * written. The index in the new id is needed because the copies of one pack can be made within the
 * same millisecond.
 */
import { text } from '@/lib/language/text'
import { BUILD_ENV } from '@/lib/settings/buildEnv'
import type { StageOverlay } from '@/stage/rules/overlays/stageOverlay'
import { highestLevelOf } from './overlayKinds'

/** Overlays for an occasion, styled to go together. */
export interface StageOverlayPack {
  /**
   * Must differ from pack to pack: it is the key in the menu and the beginning of the ids of the
   * copied overlays.
   */
  id: string
  /**
   * Passed through the translation when the menu shows it, as is the description, so both are
   * written with `text`. The names of the overlays below are plain strings and are copied into the
   * room as they are.
   */
  name: string
  description: string
  /**
   * Only the dot beside the pack's name in the menu. Overlays don't inherit it; those with a
   * background or text colour carry it in their own `settings`, so a new shade has to be changed
   * in both places.
   */
  color: string
  /**
   * `id` and `isVisible` are left out because they belong to a copy and not to the template.
   * `zIndex` counts within the pack, from 0 upwards, and is raised on copying. The copies are
   * shallow and share their `settings` object with the template, so an edit has to replace
   * `settings`, as `OverlayEditor` does; writing into it would alter the pack for later copies as
   * well.
   */
  overlays: readonly Omit<StageOverlay, 'id' | 'isVisible'>[]
}

/**
 * Runs while this module loads, and the finished address is stored in the overlay's settings. The
 * name goes in unescaped, so it must be fit for a URL, and the configured base should not end in a
 * slash: `picture('pumpkin')` adds '/pumpkin.svg'.
 */
const picture = (name: string) => `${BUILD_ENV.OVERLAY_PICTURES_URL}/${name}.svg`

/**
 * The menu offers the packs in this order. An overlay's `type` selects its kind, and `settings`
 * has to use the names that this kind reads, since nothing here checks them: a celebration, for
 * instance, has a second `type` in its settings for the effect. Tickers separate their messages
 * with '|'. Levels leave the ticker behind the lower third, 8 against 12, wherever a pack has
 * both. The countdown's target has no time zone, and JavaScript's `Date` takes such a time as
 * local.
 */
export const SEASONAL_OVERLAY_PACKS: readonly StageOverlayPack[] = [
  {
    id: 'christmas',
    name: text('🎄 Christmas Pack'),
    description: text('Festive overlays for the holiday season'),
    color: '#e53e3e',
    overlays: [
      {
        type: 'logo',
        name: '🎅 Santa Hat Icon',
        position: 'top-right',
        opacity: 90,
        zIndex: 15,
        settings: { url: picture('santa-hat'), size: 60 },
      },
      {
        type: 'lower-third',
        name: '🎄 Merry Christmas Badge',
        position: 'bottom-left',
        opacity: 95,
        zIndex: 12,
        settings: {
          title: 'Merry Christmas!',
          subtitle: 'Happy Holidays',
          style: 'modern',
          bgColor: '#e53e3e',
          textColor: '#ffffff',
        },
      },
      {
        type: 'ticker',
        name: '❄️ Holiday Ticker',
        position: 'bottom',
        opacity: 90,
        zIndex: 8,
        settings: {
          text: "🎄 Happy Holidays! | ❄️ Season's Greetings | 🎅 Merry Christmas!",
          speed: 40,
          bgColor: '#2d5f2e',
          textColor: '#ffffff',
        },
      },
      {
        type: 'celebration',
        name: '❄️ Snow Effect',
        position: 'top-center',
        opacity: 80,
        zIndex: 5,
        settings: { type: 'snow', duration: 10, trigger: 'manual', intensity: 'medium' },
      },
    ],
  },
  {
    id: 'newyear',
    name: text('🎉 New Year Pack'),
    description: text('Ring in the new year with style'),
    color: '#f59e0b',
    overlays: [
      {
        type: 'countdown',
        name: '🕛 New Year Countdown',
        position: 'top-center',
        opacity: 95,
        zIndex: 20,
        settings: { targetTime: '2026-01-01T00:00:00', showLabel: true, label: 'New Year in' },
      },
      {
        type: 'celebration',
        name: '🎊 Confetti Burst',
        position: 'top-center',
        opacity: 100,
        zIndex: 30,
        settings: { type: 'confetti', duration: 5, trigger: 'auto', intensity: 'high' },
      },
      {
        type: 'lower-third',
        name: '🥂 Happy New Year Badge',
        position: 'bottom-right',
        opacity: 95,
        zIndex: 12,
        settings: {
          title: 'Happy New Year!',
          subtitle: '2026',
          style: 'modern',
          bgColor: '#f59e0b',
          textColor: '#000000',
        },
      },
    ],
  },
  {
    id: 'halloween',
    name: text('🎃 Halloween Pack'),
    description: text('Spooky overlays for Halloween'),
    color: '#f97316',
    overlays: [
      {
        type: 'logo',
        name: '🎃 Pumpkin Icon',
        position: 'top-left',
        opacity: 90,
        zIndex: 15,
        settings: { url: picture('pumpkin'), size: 70 },
      },
      {
        type: 'lower-third',
        name: '👻 Happy Halloween Badge',
        position: 'bottom-center',
        opacity: 95,
        zIndex: 12,
        settings: {
          title: 'Happy Halloween!',
          subtitle: 'Trick or Treat',
          style: 'modern',
          bgColor: '#f97316',
          textColor: '#ffffff',
        },
      },
      {
        type: 'ticker',
        name: '🦇 Spooky Ticker',
        position: 'bottom',
        opacity: 90,
        zIndex: 8,
        settings: {
          text: '🎃 Happy Halloween! | 👻 Boo! | 🦇 Trick or Treat!',
          speed: 45,
          bgColor: '#1a1a1a',
          textColor: '#f97316',
        },
      },
    ],
  },
  {
    id: 'valentines',
    name: text("💝 Valentine's Pack"),
    description: text("Lovely overlays for Valentine's Day"),
    color: '#ec4899',
    overlays: [
      {
        type: 'logo',
        name: '💕 Heart Icon',
        position: 'top-right',
        opacity: 85,
        zIndex: 15,
        settings: { url: '', size: 65 },
      },
      {
        type: 'lower-third',
        name: '💝 Valentine Badge',
        position: 'bottom-left',
        opacity: 95,
        zIndex: 12,
        settings: {
          title: "Happy Valentine's Day!",
          subtitle: 'Love is in the air',
          style: 'modern',
          bgColor: '#ec4899',
          textColor: '#ffffff',
        },
      },
      {
        type: 'celebration',
        name: '💖 Hearts Effect',
        position: 'top-center',
        opacity: 75,
        zIndex: 5,
        settings: { type: 'balloons', duration: 8, trigger: 'manual', intensity: 'medium' },
      },
    ],
  },
  {
    id: 'birthday',
    name: text('🎂 Birthday Pack'),
    description: text('Celebration overlays for birthdays'),
    color: '#8b5cf6',
    overlays: [
      {
        type: 'lower-third',
        name: '🎂 Birthday Badge',
        position: 'bottom-center',
        opacity: 95,
        zIndex: 12,
        settings: {
          title: 'Happy Birthday!',
          subtitle: "Let's celebrate",
          style: 'modern',
          bgColor: '#8b5cf6',
          textColor: '#ffffff',
        },
      },
      {
        type: 'celebration',
        name: '🎊 Party Confetti',
        position: 'top-center',
        opacity: 100,
        zIndex: 25,
        settings: { type: 'confetti', duration: 6, trigger: 'manual', intensity: 'medium' },
      },
      {
        type: 'ticker',
        name: '🎈 Birthday Ticker',
        position: 'bottom',
        opacity: 90,
        zIndex: 8,
        settings: {
          text: '🎂 Happy Birthday! | 🎉 Join the celebration | 🎈 Make a wish!',
          speed: 40,
          bgColor: '#8b5cf6',
          textColor: '#ffffff',
        },
      },
    ],
  },
]

/** Visible copies of a pack's overlays, in front of those that are there. */
export const copyOverlayPack = (pack: StageOverlayPack, others: readonly StageOverlay[]): StageOverlay[] =>
  pack.overlays.map((overlay, index) => ({
    ...overlay,
    id: `${pack.id}-${Date.now()}-${index}`,
    isVisible: true,
    zIndex: overlay.zIndex + highestLevelOf(others),
  }))
