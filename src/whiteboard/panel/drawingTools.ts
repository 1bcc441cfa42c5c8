/*
 * Lists the colors, tip sizes and tools on offer, and turns a choice among them into settings for
 * the service. The toolbar draws its buttons from these lists, and `whiteboardToolSettings` hands
 * over just the fields that the active tool uses.
 */
import { Eraser, Pencil, SquareX, Type } from 'lucide-react'
import type { Rgb } from '@protocol/whiteboard'
import { text } from '@/lib/language/translate'
import type { ToolSettings } from '../service/WhiteboardSdk'

/**
 * The page draws with `hex` and the service receives `rgb`. Nothing checks that they agree, so
 * change both together: #38bdf8 is 56, 189, 248.
 */
const paint = (name: string, hex: string, rgb: Rgb) => ({ name, hex, rgb })

export const WHITEBOARD_PALETTE = [
  paint(text('Halvo Pink'), '#ff3366', [255, 51, 102]),
  paint(text('Sky Blue'), '#38bdf8', [56, 189, 248]),
  paint(text('Mint'), '#34d399', [52, 211, 153]),
  paint(text('Sunbeam'), '#fbbf24', [251, 191, 36]),
  paint(text('Violet'), '#a78bfa', [167, 139, 250]),
  paint(text('Ink'), '#111827', [17, 24, 39]),
] as const

export const WHITEBOARD_TIP_SIZES = [3, 6, 10, 16]

/**
 * The keys are also the tool names that go to the service. `isEraser` marks the tools without a
 * color, so the remover has it too.
 */
export const WHITEBOARD_TOOLS = {
  pencil: {
    Icon: Pencil,
    label: text('Draw'),
    name: text('Use pencil'),
    tooltip: text('Pencil — draw freehand on the canvas'),
    isEraser: false,
  },
  text: {
    Icon: Type,
    label: text('Text'),
    name: text('Add a text box'),
    tooltip: text(
      'Text — click the canvas to place a text box and type; click an existing text box with this tool active to edit it',
    ),
    isEraser: false,
  },
  eraser: {
    Icon: Eraser,
    label: text('Erase'),
    name: text('Use eraser'),
    tooltip: text('Eraser — rub out part of a pen stroke'),
    isEraser: true,
  },
  remover: {
    Icon: SquareX,
    label: text('Remove'),
    name: text('Remove whole strokes and text boxes'),
    tooltip: text('Remove — touch a stroke or text box to delete all of it'),
    isEraser: true,
  },
}

/** What a person has picked in the toolbar. */
export interface ToolChoice {
  activeTool: keyof typeof WHITEBOARD_TOOLS
  selectedColor: (typeof WHITEBOARD_PALETTE)[number]
  selectedPenSize: number
}

/**
 * The size must be one of `WHITEBOARD_TIP_SIZES`, or no tip would show as pressed.
 */
export const FIRST_CHOICE: ToolChoice = {
  activeTool: 'pencil',
  selectedColor: WHITEBOARD_PALETTE[0],
  selectedPenSize: 6,
}

/**
 * The four tips fall into three steps: 3 gives 1, 6 gives 2, and both 10 and 16 give 3.
 */
function eraserSizeOf(penSize: number) {
  if (penSize <= 3) return 1
  return penSize <= 6 ? 2 : 3
}

/** The toolbar's choice in the service's words. */
export function whiteboardToolSettings(choice: ToolChoice): ToolSettings {
  const {
    activeTool: tool,
    selectedColor: { rgb: color },
    selectedPenSize: size,
  } = choice
  if (tool === 'pencil') return { tool, color, strokeWidth: size }
  // Tips 3 and 6 both give text of size 8; 10 and 16 stay as they are.
  if (tool === 'text') return { tool, color, textSize: Math.max(8, size) }
  if (tool === 'eraser') return { tool, eraserSize: eraserSizeOf(size) }
  // What is left is the remover, which takes neither color nor size.
  return { tool }
}
