/** Somebody who writes to many people at once, and what they write about. */
export interface Newsletter {
  /**
   * Says which half of the recipient's mail the letter belongs to. The union makes the compiler
   * reject any third value or a misspelling. Five of the newsletters below are private and three
   * are for work, so a mailbox that shows only the work side has far fewer senders to draw from:
   * sixteen stories against twenty-eight.
   */
  readonly life: 'private' | 'work';
  /**
   * The sender as a reader sees it, in the newsletter's own language and spelling. Don't use it as
   * a key across all the test mail: "Nightline Trains" also sends tickets among the notices, under
   * a different address. Names may hold characters that mean something in HTML, such as the
   * ampersand in "Birch & Barrow Garden Supply", so they need escaping before they go into markup.
   */
  readonly name: string;
  /**
   * Different for each newsletter, and therefore the better field for telling senders apart. For
   * the train company it is also what separates advertising from tickets: offers@ here, tickets@
   * in the notices. Keep new ones under the reserved .example ending, so that a reply sent by
   * mistake can't reach anybody.
   */
  readonly email: string;
  /**
   * A CSS colour, written as a hash and six hex digits. The type is a plain string, so the
   * compiler won't notice a missing digit or hash. All the present values are dark enough for
   * white text to keep a contrast of more than 4.5 to 1; a pale colour for a new sender would
   * break that wherever white is put on top of it.
   */
  readonly colour: string;
  /**
   * One fixed line for all issues, so it can't mention a particular story. Watch for promises in
   * it: "Three things to cook before the weekend" is only true of an issue with three stories,
   * while "New in this issue" fits any number. It is written in the language of the stories, and a
   * translation of one needs a translation of the other.
   */
  readonly greeting: string;
  /**
   * The wording of a link to a story, without a target, because neither this record nor a story
   * holds an address. There is one wording per newsletter, so it has to make sense beside each of
   * its stories. "Reservar un ejemplar", for example, also has to stand beside the news about the
   * reading club.
   */
  readonly more: string;
  /**
   * Again only the words, with no target. They differ on purpose from sender to sender in language
   * and in phrasing, so code that looks for the link by its text has a hard time: the word
   * "unsubscribe" occurs in three of the eight, while others say "Stop these letters", "Manage
   * your subscription" or "Darse de baja".
   */
  readonly unsubscribe: string;
  /** Each issue has some of them; the first gives the subject. */
  readonly stories: readonly (readonly [title: string, text: string])[];
}

/**
 * The number of stories sets how much issues can vary. Three different ones in a row can be drawn
 * from the Kitchen's seven in 7 × 6 × 5 = 210 ways, but from the bookshop's four in only 24, and
 * an issue of five would have to repeat one there. Order matters too: with "Beans, properly" first
 * and the sauce second, the subject is about beans. Unlike the notices, these texts hold no
 * choices or placeholders. The space before a colon in the French ones is correct French, so leave
 * it in.
 */
export const newsletters: readonly Newsletter[] = [
  {
    life: 'private',
    name: 'The Thursday Kitchen',
    email: 'hello@thursdaykitchen.example',
    colour: '#b4532a',
    greeting: 'Three things to cook before the weekend',
    more: 'Get the recipe',
    unsubscribe: 'Too many recipes? Unsubscribe',
    stories: [
      [
        'One pan, four onions, twenty minutes',
        "Cut them thicker than you think, start them in a cold pan, and don't stir until you can smell that you should have. Serve on toast with a fried egg.",
      ],
      [
        'The soup that forgives everything',
        "Half a cabbage, the end of the cheese, yesterday's bread. We tested it with eleven different leftovers, and only the beetroot caused discussions.",
      ],
      [
        'How to save a sauce',
        'It has split, the guests are at the door, and you have one ice cube. That is enough. Whisk it in slowly and look confident.',
      ],
      [
        'Pickles for impatient people',
        'Radishes, rice vinegar, a spoon of sugar: ready when the table is laid. They keep for a week, in theory.',
      ],
      [
        'A cake without scales',
        'Every quantity in this recipe is measured in the same yoghurt pot. Wash it afterwards and you have a place for the icing.',
      ],
      [
        'Beans, properly',
        'Salt the water. Yes, from the beginning. We cooked the same beans nine times to be sure, and we have eaten a lot of beans.',
      ],
      [
        'What to do with the last tomatoes',
        'Green ones become chutney, soft ones become sauce, and the single perfect one is eaten by the cook, standing up.',
      ],
    ],
  },
  {
    life: 'private',
    name: 'Birch & Barrow Garden Supply',
    email: 'news@birchandbarrow.example',
    colour: '#2f6b3c',
    greeting: 'What to do in the garden this week',
    more: 'See it in the shop',
    unsubscribe: 'Stop these letters',
    stories: [
      [
        'Plant garlic now, thank us in July',
        'One clove, one hand deep, pointed end up. Our hardneck sorts come from a farm an hour away and taste of something.',
      ],
      [
        'Sharp tools, happy hedges',
        'A blunt blade tears, and torn twigs brown. Bring your shears on Saturday; we sharpen them while you look at the seeds.',
      ],
      [
        '20% off terracotta',
        'They are heavy, they break, and plants love them. All sizes until Sunday, or until the forklift driver loses patience.',
      ],
      [
        'The quiet season for trees',
        'Bare-root trees are cheaper, lighter and grow better than those in pots. They want to be in the ground before the frost is.',
      ],
      [
        'Leave the leaves',
        'A heap in the corner feeds your soil and houses a hedgehog. It is also much less work, which we mention only in passing.',
      ],
      [
        'New: the long watering can',
        'It reaches the back of the border without standing in the front of it. Nine litres, galvanised, made to be dented.',
      ],
      [
        'Seed swap on the first Saturday',
        'Bring what you have too much of and take what you have always wanted. Labels welcome, Latin not required.',
      ],
    ],
  },
  {
    life: 'private',
    name: 'Nightline Trains',
    email: 'offers@nightline.example',
    colour: '#1f2f5c',
    greeting: 'Fall asleep here, wake up there',
    more: 'Find a berth',
    unsubscribe: 'Unsubscribe from offers',
    stories: [
      [
        'To the sea from €39',
        'Leave after dinner, have breakfast with seagulls. The new timetable brings you to the coast every night except Tuesdays, when the train sleeps too.',
      ],
      [
        'New cabins for two',
        'Wider beds, a window that opens, and a hook exactly where you look for one. On the mountain line from next month.',
      ],
      [
        'Take your bicycle along',
        'Twelve places in every train. Please hang it by the front wheel, and please take the tomatoes out of the basket first.',
      ],
      [
        'Children travel free this winter',
        'Up to three of them with every adult. Earplugs are free as well, for the neighbours.',
      ],
      [
        'Breakfast is now warm',
        'Our stewards asked for an oven for six years. There are rolls, there is porridge, and there is always one croissant too few.',
      ],
    ],
  },
  {
    life: 'private',
    name: 'Kino am Hafen',
    email: 'programm@kino-am-hafen.example',
    colour: '#7a1f3d',
    greeting: 'Unser Programm für diese Woche',
    more: 'Karten reservieren',
    unsubscribe: 'Newsletter abbestellen',
    stories: [
      [
        'Stummfilm mit Klavier',
        'Am Freitag begleitet Marta Köhler drei kurze Filme von 1924. Was sie spielt, weiß sie selbst erst, wenn das Licht ausgeht.',
      ],
      [
        'Kurzfilmnacht: elf Filme, zwei Pausen',
        'Der kürzeste dauert vierzig Sekunden, der längste fühlt sich nicht so an. Dazu gibt es Suppe im Foyer.',
      ],
      [
        'Kinderkino am Sonntag',
        'Um 11 Uhr, mit Licht im Gang und ohne Werbung. Wer einen Teddybären mitbringt, zahlt für ihn nichts.',
      ],
      [
        'Die Lieblingsfilme unserer Vorführer',
        'Seit dreißig Jahren sehen sie alles, und meistens durch ein kleines Fenster. Jetzt dürfen sie aussuchen.',
      ],
      [
        'Neue Sessel, alte Geschichten',
        'Reihe 4 bis 9 ist frisch gepolstert. Die alten Sitze verkaufen wir am Samstag im Hof, Kaugummi inklusive.',
      ],
    ],
  },
  {
    life: 'private',
    name: 'Librería Olmo',
    email: 'novedades@libreria-olmo.example',
    colour: '#8a6d1d',
    greeting: 'Novedades de la semana',
    more: 'Reservar un ejemplar',
    unsubscribe: 'Darse de baja',
    stories: [
      [
        'Cuentos para leer en el autobús',
        'Ninguno pasa de diez paradas. El séptimo es peligroso: dos clientas se saltaron la suya.',
      ],
      [
        'Club de lectura: nueva fecha',
        'Nos vemos el miércoles a las siete. No hace falta haber terminado el libro, pero sí traer una opinión.',
      ],
      [
        'La mesa de los libros olvidados',
        'Llevan años esperando en el almacén y no han hecho nada malo. Esta semana, todos a cinco euros.',
      ],
      [
        'Firma de ejemplares',
        'La autora viene el sábado con su perro, que también sale en la novela y firma con la pata.',
      ],
    ],
  },
  {
    life: 'work',
    name: 'Slow Cities Letter',
    email: 'editors@slowcities.example',
    colour: '#27566b',
    greeting: 'Ideas for places where people like to stay',
    more: 'Read the article',
    unsubscribe: 'Unsubscribe',
    stories: [
      [
        'The square that closed its car park',
        'Forty spaces became forty chairs. A year later the shops around it have counted their customers, and the baker has hired somebody.',
      ],
      [
        'Why benches need backs',
        'An afternoon with a stopwatch: people stay four minutes on a bench without a back, and seventeen on one with. Armrests add six more.',
      ],
      [
        'Rain is not waste',
        'Three streets that keep their water: with gravel, with ditches, and with a playground that is allowed to be a pond in November.',
      ],
      [
        'How wide is a friendly pavement?',
        'Wide enough for two who talk and one who is in a hurry. We measured 2.40 metres, and then a dog came.',
      ],
      [
        'A library under the bridge',
        'It was dark, it was wet, and nobody wanted it. Now it has lamps, a stove and opening hours that the neighbours keep by themselves.',
      ],
      [
        'Trees are slow, plan accordingly',
        "The best view of this boulevard will be in 2061. Its planner is 58 and explains why that doesn't bother her.",
      ],
      [
        'Letters: in defence of the puddle',
        'Our piece on drainage brought more post than any before. Most of it came from people under the age of nine.',
      ],
    ],
  },
  {
    life: 'work',
    name: 'Terrain Journal',
    email: 'digest@terrainjournal.example',
    colour: '#4a5a2a',
    greeting: 'New in this issue',
    more: 'Continue reading',
    unsubscribe: 'Manage your subscription',
    stories: [
      [
        'Soil reports, explained at last',
        'What the numbers mean, which of them matter, and which three questions to ask before you order a lorry of topsoil.',
      ],
      [
        'Drawing by hand in meetings',
        'A pencil sketch invites remarks, a rendering invites silence. Five studios show what they draw while the client talks.',
      ],
      [
        'Shade, calculated',
        'A free table for the twelve most common street trees: height, width and shadow at three in the afternoon after ten years.',
      ],
      [
        'Tender season: what juries really read',
        'We asked nine jurors. All of them look at the plan first, seven never reach the appendix, one only reads the appendix.',
      ],
      [
        'The return of the dry stone wall',
        'No mortar, no foundation, and lizards as tenants. How a forgotten craft found young people who want to learn it.',
      ],
    ],
  },
  {
    life: 'work',
    name: 'Atelier Vert',
    email: 'lettre@ateliervert.example',
    colour: '#3d7a5e',
    greeting: 'La lettre du mois',
    more: 'Lire la suite',
    unsubscribe: 'Se désabonner',
    stories: [
      [
        'Un parking devenu verger',
        "Soixante pommiers, trois ruches et une balançoire : à Belmont, les habitants récoltent là où l'on cherchait une place.",
      ],
      [
        'Le bon arbre au bon endroit',
        "Avant de planter, regardez où les gens s'arrêtent. Notre guide en douze questions, à emporter sur le terrain.",
      ],
      [
        'Concours : une cour pour deux écoles',
        "Les dossiers sont attendus jusqu'à la fin du mois. Le jury visitera chaque cour à l'heure de la récréation, casque conseillé.",
      ],
      [
        'Portrait : la jardinière des toits',
        'Elle connaît la ville par ses cheminées. Rencontre à vingt mètres du sol, entre les fraises et les pigeons.',
      ],
    ],
  },
];
