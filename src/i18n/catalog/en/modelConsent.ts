export const modelConsent = {
  allow: 'Allow',
  body: "If you agree, we send this to {company}, whose AI reads it:\n\n• photos and PDFs of receipts and statements, and emails in which you forward receipts\n• client lists that you import, with all that they say, and your clients' names and contact details\n• your questions in the help chat, with your business's name, country and settings\n\nIf not, lists and emails are read with more mistakes, you type in the rest, and get our written guides. You can change this in the settings.",
  decline: "Don't allow",
  isAllowed: 'Allowed: {company}',
  isDeclined: 'Not allowed: {company}',
  isUnused: 'Not in use',
  row: 'Outside AI',
  title: 'Let AI from {company} help you?',
};
