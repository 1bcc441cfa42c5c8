/**
 * Rounds bits to whole kilobits: 1499 gives `1 kbit/s`, undefined gives `0 kbit/s`.
 */
export const formatKilobits = (bits = 0) => `${Math.round(bits / 1000)} kbit/s`
