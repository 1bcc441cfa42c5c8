/*
 * Renders the settings of a preset as controlled inputs: it keeps no draft of its own, shows what
 * `draft` says and reports each edit through `change`. An edit travels as a partial change that
 * names a single setting, and the new draft comes back as a prop on the next render. The choices
 * come from shared lists, so a layout, feature or permission added there appears here without new
 * markup.
 */
import { DoorOpen, LayoutGrid, ShieldCheck, ShoppingBag, ToggleRight } from 'lucide-react'
import type { ReactNode } from 'react'
import type { PresetChanges } from '@protocol/presets/presetDefaults'
import { COMMERCE_FEATURES, CORE_FEATURES, type RoomPreset } from '@protocol/presets/roomPreset'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { FEATURE_LOOKS, PRESET_LAYOUTS } from '../presetLabels'
import {
  CHOICE_CLASSES,
  PresetEditorSection,
  PresetFeatureToggle,
  PresetLayoutThumbnail,
  PresetPermissionGrid,
} from './editorPieces'

/**
 * Shared by the features, commerce and entry sections: one column on narrow screens, two from
 * `sm`, three from `md`.
 */
const SWITCHES = 'grid grid-cols-1 gap-2 sm:grid-cols-2 md:grid-cols-3'

interface PresetSettingsProps {
  /**
   * The preset as it is being edited. If its `layout` matches none of the offered ids, no layout
   * button shows as pressed.
   */
  draft: RoomPreset
  /**
   * Gets one nested key at a time, such as `{ core_features: { polls: false } }`. The receiver has
   * to merge it into the draft; replacing the whole group would lose the other switches.
   */
  change: (changes: PresetChanges) => void
  /**
   * Arrives as finished markup because its error message belongs to the form, which this component
   * does not know.
   */
  capacityField: ReactNode
}

/** Layout, features, permissions and entry of a draft. */
export function PresetSettings({ draft, change, capacityField }: PresetSettingsProps) {
  const t = useTranslation()
  // Each control closes the same loop. Turning polls on calls `change({ core_features: { polls:
  // true } })`, the owner stores a new draft, and the switch shows as on once that draft comes
  // back in `checked`. The permission grid reports a setting and a level separately, and they are
  // joined into one change here.
  return (
    <>
      <PresetEditorSection id="preset-layout" icon={LayoutGrid} title={t('Layout')}>
        <div className="grid grid-cols-3 gap-2 md:grid-cols-6">
          {PRESET_LAYOUTS.map(({ id, label, thumbnail }) => (
            <button
              key={id}
              type="button"
              aria-pressed={id === draft.layout}
              onClick={() => change({ layout: id })}
              className={cn(CHOICE_CLASSES, 'flex flex-col gap-1.5 p-2 text-xs')}
            >
              <PresetLayoutThumbnail type={thumbnail} selected={id === draft.layout} />
              {t(label)}
            </button>
          ))}
        </div>
      </PresetEditorSection>
      <PresetEditorSection
        id="preset-features"
        icon={ToggleRight}
        title={t('Features')}
        blurb={t(
          'A session starts this way. Without polls, hosts cannot add any. Breakout rooms, Q&A and background blur stay at hand in every session; here they show what the preset is for.',
        )}
      >
        <div className={SWITCHES}>
          {CORE_FEATURES.map((key) => (
            <PresetFeatureToggle
              key={key}
              icon={FEATURE_LOOKS[key].icon}
              label={t(FEATURE_LOOKS[key].label)}
              checked={draft.core_features[key]}
              onCheckedChange={(isOn) => change({ core_features: { [key]: isOn } })}
            />
          ))}
        </div>
      </PresetEditorSection>
      <PresetEditorSection
        id="preset-commerce"
        icon={ShoppingBag}
        title={t('Commerce')}
        blurb={t('Shows what you plan to sell with. Every selling tool stays at hand in the Studio.')}
      >
        <div className={SWITCHES}>
          {COMMERCE_FEATURES.map((key) => (
            <PresetFeatureToggle
              key={key}
              accent="amber"
              icon={FEATURE_LOOKS[key].icon}
              label={t(FEATURE_LOOKS[key].label)}
              checked={draft.commerce_features[key]}
              onCheckedChange={(isOn) => change({ commerce_features: { [key]: isOn } })}
            />
          ))}
        </div>
      </PresetEditorSection>
      <PresetEditorSection id="preset-permissions" icon={ShieldCheck} title={t('Permissions')}>
        <PresetPermissionGrid
          value={draft.permissions}
          onChange={(setting, level) => change({ permissions: { [setting]: level } })}
        />
      </PresetEditorSection>
      <PresetEditorSection id="preset-entry" icon={DoorOpen} title={t('Capacity and entry')}>
        <div className={cn(SWITCHES, 'items-end')}>
          {capacityField}
          <PresetFeatureToggle
            label={t('Mute on entry')}
            checked={draft.advanced_settings.mute_on_entry}
            onCheckedChange={(mute_on_entry) => change({ advanced_settings: { mute_on_entry } })}
          />
          <PresetFeatureToggle
            label={t('Record on start')}
            checked={draft.advanced_settings.auto_record_on_start}
            onCheckedChange={(auto_record_on_start) =>
              change({ advanced_settings: { auto_record_on_start } })
            }
          />
        </div>
      </PresetEditorSection>
    </>
  )
}
