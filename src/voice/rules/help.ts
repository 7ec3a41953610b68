// What can be said, by topic.

export const help: [topic: string, ...examples: string[]][] = [
  ['Customer', 'customer Ravi Kumar', 'customer 98450 12345', 'walk-in customer', 'new customer Suresh 98450 12345', 'edit customer'],
  ['Products', 'add Zenpol 650 10', 'toor dal 2 kg and tata salt 3', 'new product amla candy price 40 GST 12', 'edit product'],
  [
    'Change',
    'price 45',
    'sugar quantity 5',
    'discount 10 percent',
    '50 rupees discount on sugar',
    'MRP 60',
    'free 1',
    'serial number ABC123',
    'remove sugar',
    'clear all',
  ],
  ['Finish', 'generate invoice, then yes', 'cash', 'UPI', 'credit', 'cash 500 rest UPI', 'save', 'save and print', 'save and share', 'save and e-way'],
  ['Documents', 'proforma invoice', 'quotation', 'generate DC', 'e-invoice', 'e-way bill'],
  ['Forms', 'in Add Product or Add Customer any box by its name: UOM kg', 'tax 18 percent', 'state Karnataka', 'next', 'back', 'save', 'close'],
  ['Control', 'undo', 'total?', 'pause', 'stop', 'an option by its number or name', 'any language, or a mix'],
]
