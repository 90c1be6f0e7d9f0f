/** The cards of the day's run: their buttons, marks and size. */
export const phase2 = {
  assignedTo: 'Assigned to {name}',
  cardSize: 'Card size',
  doneAndInvoice: 'Mark done and invoice',
  invoiceNumber: 'Invoice #{number}',
  large: 'Large',
  medium: 'Medium',
  notes: 'Has notes',
  open: 'Open',
  photosMark: 'Has photos',
  pinned: 'Fixed time',
  small: 'Small',
};
