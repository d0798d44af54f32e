/** The first rows of a table. Quotes may open anywhere in a field, and rows may differ in length. */
export function parseCsv(text: string, maxRows: number, separator = ','): string[][] {
  const rows: string[][] = []
  let row: string[] = []
  let field = ''
  let isQuoted = false
  for (let place = 0; place < text.length && rows.length < maxRows; place++) {
    const character = text[place]!
    if (character === '"') {
      if (isQuoted && text[place + 1] === '"') field += text[++place]!
      else isQuoted = !isQuoted
    } else if (!isQuoted && (character === separator || character === '\n')) {
      row.push(field)
      field = ''
      if (character === separator) continue
      rows.push(row)
      row = []
    } else if (isQuoted || character !== '\r') field += character
  }
  return field || row.length > 0 ? [...rows, [...row, field]] : rows
}
