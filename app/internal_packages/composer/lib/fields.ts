/** The parts of a draft's header, for whoever shows, hides or focuses them. */
export const Fields = {
  To: 'textFieldTo',
  Cc: 'textFieldCc',
  Bcc: 'textFieldBcc',
  ReplyTo: 'textFieldReplyTo',
  From: 'fromField',
  Subject: 'textFieldSubject',
} as const;

export type Field = (typeof Fields)[keyof typeof Fields];
