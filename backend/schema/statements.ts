/** A comment, a quoted text or name, a quoted body, or any other character. */
const PIECES = /--[^\n]*|\/\*[\s\S]*?\*\/|'[^']*'|"[^"]*"|(\$\w*\$)[\s\S]*?\1|[\s\S]/g

/** The statements of an SQL file, without their comments. */
export function statementsOf(sql: string): string[] {
  const statements = ['']
  for (const [piece] of sql.matchAll(PIECES)) {
    if (piece === ';') statements.push('')
    else if (!/^(--|\/\*)/.test(piece)) statements[statements.length - 1] += piece
  }
  return statements.map((statement) => statement.trim()).filter(Boolean)
}

/** What holds rows or stands once for all. Everything else can be put in place again and again. */
export const isStructure = (statement: string) =>
  /^(create\s+(unique\s+)?(table|index|schema|role|type|sequence|extension)|alter\s+table|insert|update)\b/i.test(
    statement,
  )

/** Defaults and checks of tables ask routines; and nobody may have rights on a table before its row rules stand. */
export const isForTables = (statement: string) =>
  isStructure(statement) || /^(create\s+(function|procedure)|alter\s+default\s+privileges)\b/i.test(statement)

/** What something else still asks can't be dropped before it is made anew. */
export const replacing = (statement: string) =>
  statement.replace(/^create\s+(?=(function|procedure|view)\b)/i, 'create or replace ')
