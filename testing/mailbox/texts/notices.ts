/** What machines write. Choices and placeholders as in conversations. */
export interface Notice {
  /**
   * Needed for notices but taken out of the type for junk, which belongs to neither side. Since
   * junk is typed with Omit, an entry there that sets this field is a compile error, and code that
   * handles both lists can't rely on it.
   */
  readonly life: 'private' | 'work';
  /**
   * Unique among the notices, though not across all test mail, as the train company also sends a
   * newsletter. It is the sender's display name and holds no choices or placeholders, in the junk
   * list either.
   */
  readonly name: string;
  /**
   * Fixed for the notices, but two junk senders have a placeholder in it, so the address has to be
   * filled in like the text: with 42, winner@lucky-{number}.example becomes
   * winner@lucky-42.example. The false security mail repeats its domain in the link, and the two
   * match only if both get the same number.
   */
  readonly email: string;
  /**
   * Shares its placeholders with the text, so both need the same values: a library mail with
   * Friday in the subject must not say Tuesday below. Choices can be tied as well. The school has
   * three subjects and three texts in the same order, the pool two of each, and they fit only when
   * the same position is taken in both. Taken separately, "Lost property" could end up above the
   * menu.
   */
  readonly subject: string;
  /**
   * A choice may contain placeholders, as in the school's mail, so filled-in values must be free
   * of brackets and bars if they go in before the choice is made. A name ending in 2 is a second
   * value in the same message: {book} and {book2} form a list and should differ. Side by side they
   * make longer numbers, so 12 and 34 turn 4{number}{number2} into 41234.
   */
  readonly text: string;
  /**
   * Just the name of an attachment, with no content. Four notices have one, and for the others it
   * is undefined. It takes placeholders too, which must agree with the subject: 12 and 34 give
   * "Scan 1234" and "Scan 1234.pdf".
   */
  readonly file?: string;
}

/**
 * Ten private notices and five for work. A placeholder is known only by its spelling, and the
 * compiler can't check it inside a string, so a new name here also needs a value wherever the
 * texts are filled in. Mind the near twins: {lastMonth} is for bills and statements that look
 * back, {month} for the deadline of a tender. The planning board has three commenters but four
 * comments, so there any name has to suit any remark.
 */
export const notices: readonly Notice[] = [
  {
    life: 'private',
    name: 'City Library',
    email: 'no-reply@library.rivertown.example',
    subject: 'Due back on {day}: "{book}"',
    text: `Hello Nora Lind,

these books are due on {day}:

- {book}
- {book2}

Nobody is waiting for them, so you can keep them for four more weeks: library.rivertown.example/renew

Your City Library`,
  },
  {
    life: 'private',
    name: 'Harbour Savings Bank',
    email: 'statements@harboursavings.example',
    subject: 'Your statement for {lastMonth} is ready',
    text: `Dear Nora Lind,

your statement for {lastMonth} is ready. You find it in the attachment and in your mailbox at the bank.

We will never ask for your password by e-mail.

Harbour Savings Bank`,
    file: 'Statement {lastMonth}.pdf',
  },
  {
    life: 'private',
    name: 'Parcel Point',
    email: 'tracking@parcelpoint.example',
    subject: '[Your parcel arrives today|Your parcel is waiting for you]',
    text: `Good news: your parcel from [Paper & Thread|Northlight Outdoor|Harvest Box] is on its way.

Expected: today, [between 10 and 12|between 14 and 16]
Pick-up code: {number}{number2}

Not at home? We leave it with a neighbour, or at the kiosk on {street}.`,
  },
  {
    life: 'private',
    name: 'Rivertown Power',
    email: 'service@rivertownpower.example',
    subject: 'Please read your meter by {day}',
    text: `Dear customer,

once a year we need the number on your electricity meter. It takes a minute: open rivertownpower.example/meter and enter customer number 4{number}{number2}.

If we don't hear from you we will estimate, and nobody likes our estimates.

Rivertown Power`,
  },
  {
    life: 'private',
    name: 'Hillside School',
    email: 'office@hillsideschool.example',
    subject: '[Lost property|School kitchen: menu for next week|Recorder concert on {day}]',
    text: `Dear parents,

[the box of lost property is full again. It holds nine hats, four single gloves, a tooth in a matchbox and one very good umbrella. Everything that is still there on {day} goes to the flea market|next week the kitchen serves {dish} on Monday, pancakes on Wednesday and, after many letters from year 3, {dish2} on Friday|the recorder group plays on {day} at {time} in the hall. The programme takes 25 minutes. We ask you to clap only at the end].

Kind regards,
The school office`,
  },
  {
    life: 'private',
    name: 'Dr. Amelia Hart, Dentist',
    email: 'practice@hart-dental.example',
    subject: 'Your appointment on {day} at {time}',
    text: `Dear Nora Lind,

we look forward to seeing you on {day} at {time}.

If something comes up, please call us a day before: 0555 010 440.

Dr. Amelia Hart and team`,
  },
  {
    life: 'private',
    name: 'Lantern Phone',
    email: 'billing@lanternphone.example',
    subject: 'Your phone bill: €[14.90|16.35|19.80]',
    text: `Hello Nora,

your bill for {lastMonth} is attached. You talked for {number} minutes, most of them to {town}.

The amount leaves your account on {day}. There is nothing you need to do.

Lantern Phone`,
    file: 'Bill {lastMonth}.pdf',
  },
  {
    life: 'private',
    name: 'Harbour Pool',
    email: 'courses@harbourpool.example',
    subject: '[Crawl for grown-ups: a place is free|The sauna is closed on {day}]',
    text: `Dear swimmers,

[somebody has given back a place in the course on {day} at {time}. The first who answers gets it|the stove in the sauna gets new stones on {day}. The old ones may be taken home, they are said to warm feet].

The pool is open as usual.

Harbour Pool`,
  },
  {
    life: 'private',
    name: 'Nightline Trains',
    email: 'tickets@nightline.example',
    subject: 'Your ticket to {town}',
    text: `Hello Nora Lind,

your journey: {day}, {time}, Rivertown to {town}
Coach {number}, bed [upper|lower], breakfast with coffee

The ticket is attached. Please show it to the steward, on paper or on your phone.

Have a good night!`,
    file: 'Ticket {town}.pdf',
  },
  {
    life: 'private',
    name: 'Bike Rescue',
    email: 'hello@bikerescue.example',
    subject: 'Spring check: your bicycle would like to see us',
    text: `Hello Nora,

your last check was a year ago. Brakes, chain, lights: {price} and half an hour. There is coffee, and a dog that likes to be scratched.

Free times this week: {day} at {time}.`,
  },
  {
    life: 'work',
    name: 'Studio calendar',
    email: 'calendar@fieldwork.example',
    subject: 'Your day: [three|four|five] appointments',
    text: `Good morning, Nora Lind.

9:00  Monday round
{time}  {project}, call with the client
16:30  Pick up samples, {street}

Wind: light. Chance of rain: 20%.`,
  },
  {
    life: 'work',
    name: 'Planboard',
    email: 'notifications@planboard.example',
    subject: '[Rafael Moura|Ingrid Voss|Beth Lowry] commented on "{project}"',
    text: `New comment on the drawing "{project}, sheet {number}":

"[The {plant} is in the way of the delivery door. Can we move it by a metre?|Levels checked, all fine except the corner by the drain.|Who drew the cat on the roof? Please leave it in.|This edge needs to be 3 cm lower, otherwise the water stays.]"

Reply to this message to answer, or open the drawing: planboard.example/d/{number}{number2}`,
  },
  {
    life: 'work',
    name: 'Rivertown Tenders',
    email: 'alerts@tenders.rivertown.example',
    subject: 'New tender: [playground|cycle path|market hall roof garden], {town}',
    text: `A new tender matches your search "landscape":

Client: Town of {town}
Estimated value: {price}
Questions until {day}, offers until the end of {month}

Documents: tenders.rivertown.example/{number}{number2}`,
  },
  {
    life: 'work',
    name: "Rafael's scanner",
    email: 'scanner@fieldwork.example',
    subject: 'Scan {number}{number2}',
    text: `Scanned document, 1 page, 300 dpi.`,
    file: 'Scan {number}{number2}.pdf',
  },
  {
    life: 'work',
    name: 'Weather for builders',
    email: 'forecast@siteweather.example',
    subject: '{project}: [dry until {day}|frost at night|heavy rain on {day}]',
    text: `Forecast for the site {project}

Monday: 9 to 14 degrees, dry
Tuesday: 8 to 13 degrees, wind from the west
Wednesday: 6 to 11 degrees, showers after noon
Thursday: 5 to 12 degrees, dry
Friday: 7 to 15 degrees, sun

Concrete: good from Monday to Tuesday. Planting: good all week.`,
  },
];

/** What ends up in the junk folder. */
export const junk: readonly Omit<Notice, 'life'>[] = [
  {
    name: 'Prize Department',
    email: 'winner@lucky-{number}.example',
    subject: 'CONGRATULATIONS!!! You have won {price}',
    text: `Dear lucky winner,

your address was drawn from 4,000,000 addresses. To receive {price} just send us your name, your birthday, your bank account and a small fee.

Hurry! Only {number} minutes left!`,
  },
  {
    name: 'Account Security',
    email: 'security@mail-verify-{number}.example',
    subject: 'Your mailbox is 98% full - act now',
    text: `Dear user,

your mailbox will be closed today. Confirm your password within {number} minutes to keep your messages:

http://mail-verify-{number}.example/login`,
  },
  {
    name: 'Prof. Hargreaves',
    email: 'prof.hargreaves@secret-garden.example',
    subject: 'Grow tomatoes the size of footballs',
    text: `Neighbours HATE this trick. One drop in the evening and your tomatoes need their own postcode. Order {number} bottles today and pay for {number2}.`,
  },
];
