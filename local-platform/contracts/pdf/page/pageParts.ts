interface Part {
  /** Entries that stay as they are. */
  keeps?: string
  /** Entries that are parts in turn. */
  holds?: Record<string, string>
  /** For a list by names: what each of its entries is. */
  each?: string
  /** Names that no entry may have. */
  drops?: string
}

const STREAM = 'Length Filter DecodeParms'
const SHADING = `${STREAM} ShadingType BBox AntiAlias Function Coords Domain Matrix Extend BitsPerCoordinate BitsPerComponent BitsPerFlag Decode`

/**
 * What a page is made of. An entry that isn't listed goes: programs differ about what most of them mean, and would show
 * other terms than the signers have read.
 */
const PARTS: Record<string, Part> = {
  page: {
    keeps: 'Type Parent MediaBox CropBox Rotate UserUnit StructParents Contents Annots',
    holds: { Resources: 'resources', Group: 'group' },
  },
  resources: {
    keeps: 'Properties',
    holds: {
      Font: 'fonts',
      XObject: 'objects',
      ExtGState: 'states',
      ColorSpace: 'colourList',
      Pattern: 'patterns',
      Shading: 'shadings',
    },
  },
  fonts: { each: 'font' },
  objects: { each: 'object' },
  states: { each: 'state' },
  colourList: { each: 'colours', drops: 'DefaultGray DefaultRGB DefaultCMYK' },
  patterns: { each: 'pattern' },
  shadings: { each: 'shading' },
  glyphs: { each: 'glyph' },
  font: {
    keeps:
      'Type Subtype BaseFont Name FirstChar LastChar Widths FontDescriptor Encoding ToUnicode DescendantFonts FontBBox FontMatrix',
    holds: { Resources: 'resources', CharProcs: 'glyphs' },
  },
  glyph: { keeps: STREAM, holds: { Resources: 'resources' } },
  form: {
    keeps: `${STREAM} Type Subtype FormType BBox Matrix StructParents StructParent`,
    holds: { Resources: 'resources', Group: 'group' },
  },
  group: { keeps: 'Type S I', holds: { CS: 'colours' } },
  image: {
    keeps: `${STREAM} Type Subtype Width Height BitsPerComponent Decode ImageMask Interpolate SMaskInData Matte StructParent`,
    holds: { ColorSpace: 'colours', SMask: 'image', Mask: 'mask' },
  },
  state: { keeps: 'Type LW LC LJ ML D CA ca', holds: { SMask: 'softMask', BM: 'name' } },
  softMask: { keeps: 'Type S BC TR', holds: { G: 'form' } },
  pattern: {
    keeps: `${STREAM} Type PatternType PaintType TilingType BBox XStep YStep Matrix`,
    holds: { Resources: 'resources', Shading: 'shadingOfPattern' },
  },
  shading: { keeps: SHADING, holds: { ColorSpace: 'colours' } },
  // Only a pattern has a ground; some programs give one to the others, too.
  shadingOfPattern: { keeps: `${SHADING} Background`, holds: { ColorSpace: 'colours' } },
  note: {
    keeps: 'Type Subtype Rect QuadPoints F AS Dest StructParent',
    holds: { AP: 'looks', A: 'action' },
  },
  looks: { holds: { N: 'look' } },
  looksByState: { each: 'form' },
  action: { keeps: 'Type S D URI' },
  catalog: {
    keeps: 'Type Version Pages PageLabels Lang Dests StructTreeRoot MarkInfo',
    holds: { Names: 'names', Outlines: 'bookmarks' },
  },
  names: { keeps: 'Dests' },
  bookmarks: { keeps: 'Type Count', holds: { First: 'bookmark', Last: 'bookmark' } },
  bookmark: {
    keeps: 'Title Parent Count Dest C F',
    holds: { First: 'bookmark', Last: 'bookmark', Next: 'bookmark', Prev: 'bookmark', A: 'action' },
  },
}

/** The same, ready to be asked. */
export const RULES = new Map(
  Object.entries(PARTS).map(([kind, { keeps = '', holds = {}, each, drops = '' }]) => [
    kind,
    {
      keeps: new Set(keeps.split(' ')),
      partAt: (name: string) => (drops.split(' ').includes(name) ? undefined : (each ?? holds[name])),
    },
  ]),
)
