/**
 * The list of the allotment association, where a question can take forty answers. An answer is put
 * together from an opening, a point and an ending, so that long discussions don't repeat themselves.
 */
export const listName = 'allotments';
/**
 * The part before the @ repeats listName but is written out by hand, so rename both together. The
 * .example ending is reserved for documentation and tests, so no real mailbox can be behind it.
 */
export const listAddress = 'allotments@lists.riverside.example';

/**
 * The braces are plain text, since a template literal only fills in ${...}; a dollar sign in front
 * of {number} would make JavaScript evaluate it on loading. Line breaks inside the backticks
 * belong to the mail, so indenting these lines would indent the message too.
 */
export const topics: readonly { readonly subject: string; readonly question: string }[] = [
  {
    subject: 'The water pump again',
    question: `Dear neighbours,

the pump by plot {number} has stopped, for the third time since {month}. A new one costs {price}, a repair costs half of that and patience. What do we do?`,
  },
  {
    subject: 'Foxes: yes or no?',
    question: `Hello all,

there is a vixen with [two|three] cubs behind the compost. I find them delightful. My neighbour has chickens. Can we talk about this before {day}?`,
  },
  {
    subject: 'Who ordered nine tons of compost?',
    question: `Good morning,

a lorry is standing at the gate with nine tons of compost for "the association". The driver says he can wait until {time}. Does anyone know anything?`,
  },
  {
    subject: 'Opening hours of the gate',
    question: `Dear all,

the gate was open all night again. Should we lock it at [nine|ten], or does everybody get a key? I know we voted in {month}, but nobody wrote down how.`,
  },
  {
    subject: 'Giant pumpkin competition: rules',
    question: `Dear growers,

after last year's events we need rules. My proposal: one pumpkin per plot, weighed on {day}, no hollow ones, no stones inside. Remarks, please.`,
  },
  {
    subject: 'Slugs, what really helps?',
    question: `Hello,

this year they have eaten the {plant}, the labels and one glove. What works for you? Please only things you have tried yourselves.`,
  },
];

/**
 * None of these names a topic, so any of them can open an answer to any question. With twelve
 * openings and fourteen points there are 168 pairs before endings and placeholders add variety.
 */
export const openings = [
  'I was there in 1987 when we first talked about this.',
  'With all respect to the last speaker,',
  'Short answer from plot {number}:',
  'I have slept on it.',
  'Could we please stay with the subject?',
  'I measured it this morning.',
  'My grandfather had the same problem.',
  'I agree with the first half.',
  'Just to add one thing.',
  'Sorry, I only saw this now.',
  'We tried that at the other end of the path.',
  'As the one who lives closest,',
];

/**
 * Points start in lower case, apart from "I", so that they can follow an opening that ends in a
 * comma or colon: "As the one who lives closest, the money is there". Neither side carries a
 * space, so joining them has to add one.
 */
export const points = [
  'it only needs a new seal, and I have one in the shed, behind the {thing}.',
  'we should ask {town}, they solved this with a rota and a cake.',
  'the money is there, we still have {price} from the summer fair.',
  'nobody will notice if we wait until {month}.',
  'I would rather spend the {price} on a second water butt.',
  'the {plant} by the fence suffers most, has anyone looked at it lately?',
  'it works perfectly well if you turn the handle to the left first.',
  'I can do it on {day}, if somebody holds the ladder.',
  'children should be allowed to vote too, they are here more often than we are.',
  'a sign would do. A friendly one, and not in capitals this time.',
  'please remember what happened with the {thing}.',
  'we could share the work: one plot each week, in order of the numbers.',
  'I found the minutes of the last meeting. They end in the middle of a sentence.',
  'there is a grant for exactly this, the form has only {number} pages.',
];

/**
 * An answer may open with "Short answer from plot {number}:" and close with "Greetings from plot
 * {number}". The writer keeps one plot only if both are filled with the same value.
 */
export const endings = [
  'See you on {day}.',
  'Who brings the coffee?',
  'I have spare courgettes, by the way.',
  'And please close the gate.',
  'Greetings from plot {number}',
  'That is my last word, for today.',
  'Happy to show anyone who doubts it.',
  '',
  '',
];
