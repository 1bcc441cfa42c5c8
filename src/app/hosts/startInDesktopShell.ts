/*
 * Takes effect on import: the clipboard fallback is installed right away.
 */
import { installDesktopClipboardFallback } from '@/lib/platform/clipboard'

installDesktopClipboardFallback()
