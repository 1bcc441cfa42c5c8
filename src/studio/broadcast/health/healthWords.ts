/*
 * Holds the words and colours for each quality grade and the names of the stream profiles. The
 * labels are marked with text() and translated by t() where they are shown.
 */
import { text } from '@/lib/language/translate'
import type { StreamProfile, StreamQualityLevel } from './streamQuality'

/**
 * The Record type demands an entry for each level, so a new grade won't compile without its looks.
 */
export const QUALITY_LOOKS: Record<StreamQualityLevel, { label: string; dot: string }> = {
  unknown: { label: text('Waiting for stats'), dot: 'bg-muted-foreground' },
  excellent: { label: text('Excellent'), dot: 'bg-success' },
  good: { label: text('Good'), dot: 'bg-success' },
  fair: { label: text('Fair'), dot: 'bg-warning' },
  poor: { label: text('Poor'), dot: 'bg-warning motion-safe:animate-breathe' },
  critical: { label: text('Critical'), dot: 'bg-live motion-safe:animate-breathe' },
}

export const PROFILE_LABELS: Record<StreamProfile, string> = {
  minimal: text('Minimal{#level}'),
  low: text('Low'),
  medium: text('Medium'),
  high: text('High'),
  ultra: text('Ultra'),
}
