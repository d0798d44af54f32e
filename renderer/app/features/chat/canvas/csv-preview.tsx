/*
 * Draws separated text as a table with a fixed header row, within limits on rows, columns and cell
 * length that keep the page responsive. A line below the table names the limits that were reached.
 */
import { useMemo } from 'react'
import { truncate } from '../message-text/tool-text.ts'
import { parseCsv } from './parse-csv.ts'

/**
 * Counts the header too, so at most 499 rows stand in the body.
 */
const MAX_ROWS = 500
const MAX_COLUMNS = 100
/** One stray quote makes a single cell of all the rest of a file. */
const MAX_CELL_LENGTH = 5000

export function CsvPreview({ text, separator }: { text: string; separator?: string }) {
  // Parsing stops at the row limit and is repeated when the text or the separator changes.
  const rows = useMemo(() => parseCsv(text, MAX_ROWS, separator), [text, separator])
  const [header, ...body] = rows.map((row) => row.slice(0, MAX_COLUMNS).map((cell) => truncate(cell, MAX_CELL_LENGTH)))
  // The width is measured on the uncut rows, since those in body have already lost their further
  // columns.
  const limits = [rows.length === MAX_ROWS && `${MAX_ROWS} rows`, rows.some((row) => row.length > MAX_COLUMNS) && `${MAX_COLUMNS} columns`]
  const shown = limits.filter(Boolean).join(' and ')
  // An empty text parses to no rows, which leaves header undefined.
  if (!header) return <p className="m-auto text-table-cell text-secondary">Empty file</p>
  return (
    <>
      <div className="min-h-0 flex-1 overflow-auto select-text">
        <table className="w-full text-left text-table-cell **:[td,th]:px-4 **:[td,th]:py-1.5">
          <thead className="sticky top-0 bg-tertiary">
            <tr>
              {header.map((cell, column) => (
                <th key={column} className="font-medium whitespace-nowrap">
                  {cell}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {body.map((row, line) => (
              <tr key={line} className="even:bg-secondary">
                {row.map((cell, column) => (
                  <td key={column}>{cell}</td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      {shown && <p className="border-t px-4 py-2 text-caption text-secondary">Showing first {shown}</p>}
    </>
  )
}
