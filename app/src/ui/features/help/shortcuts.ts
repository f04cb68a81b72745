// The keys that work in the window, by what people want to do.

export const SHORTCUTS: readonly (readonly [
  group: string,
  keys: readonly (readonly [keys: string, does: string])[],
])[] = [
  [
    'Files',
    [
      ['Ctrl+N', 'New workbook'],
      ['Ctrl+O', 'Open'],
      ['Ctrl+S', 'Save'],
      ['F12', 'Save As'],
      ['Ctrl+P', 'Print'],
      ['Ctrl+W', 'Close'],
    ],
  ],
  [
    'Editing',
    [
      ['F2', 'Edit the active cell'],
      ['Enter, Tab', 'Store and go down, or to the right'],
      ['Ctrl+Enter', 'Fill all selected cells with what you typed'],
      ['Alt+Enter', 'New line in a cell'],
      ['F4', 'While editing: make a reference absolute. Otherwise: repeat the last command'],
      ['Ctrl+Z, Ctrl+Y', 'Undo, redo'],
      ['Ctrl+C, Ctrl+X, Ctrl+V', 'Copy, cut, paste'],
      ['Ctrl+Shift+V', 'Paste Special'],
      ['Delete', 'Clear contents'],
      ['Ctrl+D, Ctrl+R', 'Fill down, fill right'],
      ['Ctrl+E', 'Flash Fill'],
      ['Ctrl+;, Ctrl+Shift+;', 'Insert date, insert time'],
      ['Alt+=', 'AutoSum'],
      ['Shift+F3', 'Insert Function'],
      ['Alt+Down', 'Choose from the list or the filter of a cell'],
    ],
  ],
  [
    'Moving and selecting',
    [
      ['Ctrl+Arrow key', 'To the edge of the data'],
      ['Shift with any of these', 'Select on the way'],
      ['Ctrl+Home, Ctrl+End', 'First cell, last cell'],
      ['Ctrl+A', 'Select the data around the cell, then everything'],
      ['Ctrl+Space, Shift+Space', 'Select column, select row'],
      ['Ctrl+G, F5', 'Go To'],
      ['Ctrl+F, Ctrl+H', 'Find, replace'],
      ['Ctrl+PageUp, Ctrl+PageDown', 'Previous sheet, next sheet; with Shift, group them'],
      ['Shift+F11', 'New sheet'],
    ],
  ],
  [
    'Formatting',
    [
      ['Ctrl+1', 'Format Cells'],
      ['Ctrl+B, Ctrl+I, Ctrl+U', 'Bold, italic, underline'],
      ['Ctrl+5', 'Strikethrough'],
      ['Ctrl+Shift+$', 'Currency'],
      ['Ctrl+Shift+%', 'Percent'],
      ['Ctrl+Shift+!', 'Two decimals'],
      ['Ctrl+Shift+#', 'Date'],
      ['Ctrl+Shift+&', 'Border around the selection'],
      ['Ctrl+9, Ctrl+0', 'Hide rows, hide columns'],
    ],
  ],
  [
    'Data and view',
    [
      ['Ctrl+T', 'Make a table'],
      ['Ctrl+Shift+L', 'Filter'],
      ['Ctrl+K', 'Hyperlink'],
      ['F9', 'Calculate now'],
      ['Ctrl+`', 'Show formulas'],
      ['Ctrl+F1', 'Show or hide the ribbon'],
      ['Alt+Q', 'Search commands'],
      ['F1', 'Help'],
    ],
  ],
]
