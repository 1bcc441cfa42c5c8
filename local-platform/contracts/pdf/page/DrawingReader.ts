import { PDFNumber, type PDFObject, PDFObjectParser, type PDFContext } from '../pdfLib'

/** A word of a drawing, such as "re" for a rectangle, with the numbers, names and texts before it. */
export interface Step {
  word: string
  operands: (number | PDFObject)[]
}

/** A picture whose data stands among the steps. */
export interface Inset {
  entries: Map<string, PDFObject>
  data: Uint8Array
}

const bytesOf = (text: string) => [...Buffer.from(text, 'latin1')]

const SPACES = new Set(bytesOf('\0\t\n\f\r '))
const NUMBERS = new Set(bytesOf('+-.0123456789'))
const OTHER_OPERANDS = new Set(bytesOf('/(<['))
const [DATA_BEGIN, DATA_END] = [bytesOf('ID'), bytesOf('EI')]
/** What follows a picture's data must look like steps for so many bytes: data can hold its closing word by chance. */
const LOOKED_AT = 12

const isReadable = (byte: number) => SPACES.has(byte) || (byte > 0x20 && byte < 0x7f)

/** Reads a drawing step by step. What can't be read ends it. */
export class DrawingReader extends PDFObjectParser {
  private readonly words: Set<string>

  constructor(drawing: Uint8Array, context: PDFContext, words: Set<string>) {
    // The library has no other way to its own reader of bytes.
    super(PDFObjectParser.forBytes(drawing, context)['bytes'], context)
    this.words = words
  }

  *steps(): Generator<Step | Inset> {
    let operands: Step['operands'] = []
    for (;;) {
      this.skipWhitespaceAndComments()
      if (this.bytes.done()) return
      const byte = this.bytes.peek()
      if (NUMBERS.has(byte)) operands.push(this.parseRawNumber())
      else if (OTHER_OPERANDS.has(byte)) operands.push(this.parseObject())
      else {
        const word = this.readWord()
        if (word === 'BI') yield this.readInset()
        else if (word) yield { word, operands }
        operands = []
      }
    }
  }

  /** The longest known word that stands here, of three letters at most: some programs leave out the space behind one. */
  private readWord(): string | null {
    const next = [0, 1, 2].map((steps) => this.bytes.peekAhead(steps) ?? 0)
    for (let word = String.fromCharCode(...next); word; word = word.slice(0, -1)) {
      if (!this.words.has(word)) continue
      this.bytes.moveTo(this.bytes.offset() + word.length)
      return word
    }
    this.bytes.next()
    return null
  }

  private readInset(): Inset {
    const entries = new Map<string, PDFObject>()
    this.skipWhitespaceAndComments()
    while (!this.matchKeyword(DATA_BEGIN)) {
      const name = this.parseName().decodeText()
      entries.set(name, this.parseObject())
      this.skipWhitespaceAndComments()
    }
    this.bytes.next()
    const start = this.bytes.offset()
    while (!this.endsInset()) this.bytes.next()
    return { entries, data: this.bytes.slice(start, this.bytes.offset() - DATA_END.length) }
  }

  private endsInset(): boolean {
    if (this.bytes.done()) throw new Error('The data of a picture has no end.')
    const start = this.bytes.offset()
    if (!this.matchKeyword(DATA_END)) return false
    const [next = 0, ...others] = this.bytes.slice(this.bytes.offset(), this.bytes.offset() + LOOKED_AT)
    if (SPACES.has(next) && others.every(isReadable)) return true
    this.bytes.moveTo(start)
    return false
  }

  /** Like the program that shows the document to its signers, takes a lone "-" or "." for zero. */
  protected override parseRawNumber() {
    try {
      return super.parseRawNumber()
    } catch {
      return 0
    }
  }

  /** A drawing refers to nothing by number: "1 0 RG" is a colour. */
  protected override parseNumberOrRef() {
    return PDFNumber.of(this.parseRawNumber())
  }
}
