/** A position in a clip as minutes and seconds: "1:05", "75:03". What is no number reads "0:00". */
export function formatPlaybackTime(seconds: number | null | undefined): string {
  const whole = typeof seconds === 'number' && Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : 0
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}
