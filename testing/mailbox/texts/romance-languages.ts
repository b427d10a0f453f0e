/*
 * Supplies French and Spanish conversations for a mailbox, as data that is built once when the
 * module loads. A conversation is put together from the inside out: `them` and `me` make the
 * messages, and `talk` takes these in the order in which they were written, after the part of
 * life, a key for the other person and the subject. The texts are handed on as they stand, so
 * alternatives between square brackets, as in `[12|18|24]`, are still unresolved here.
 */
import { me, talk, them } from './conversation';

/**
 * The French talks belong to work and the Spanish ones to private life, and all four open with a
 * message from the other side. Line breaks between backticks are part of a message, so its lines
 * start at the margin: indented with the code, they would carry the spaces into the mail. The
 * second argument of `them` or `me`, where there is one, is a file name.
 */
export const romanceLanguages = [
  talk(
    'work',
    'clientFr',
    "Le jardin de l'école : première esquisse",
    them(`Bonjour Madame Lind,

Merci pour votre visite de mardi. Les enfants parlent encore de la grenouille que vous avez trouvée derrière le gymnase.

Pourriez-vous nous envoyer une première esquisse avant le [12|18|24] ? Le conseil se réunit le lendemain et j'aimerais lui montrer où passera le ruisseau.

Bien cordialement,
Hélène Fabre`),
    me(
      `Bonjour Madame Fabre,

Voici l'esquisse. Le ruisseau contourne le vieux tilleul et finit dans une petite mare, assez loin du terrain de football.

La grenouille garde son mur, bien sûr.

Bien à vous,
Nora Lind`,
      'Esquisse jardin école.pdf',
    ),
    them(`Quelle bonne idée, cette mare ! Le conseil a dit oui à l'unanimité, ce qui n'était pas arrivé depuis la fontaine.

Pouvons-nous nous appeler jeudi à 14 h pour parler du calendrier ?`),
  ),
  talk(
    'work',
    'clientFr',
    '[Réunion de chantier reportée|Visite du chantier : nouvelle date]',
    them(`Bonjour,

L'entreprise nous prévient que la grue n'arrivera que vendredi. Je vous propose donc de reporter notre réunion à lundi, 9 h 30, devant l'entrée côté gare.

Prévoyez des bottes, il a beaucoup plu.

Cordialement,
Hélène Fabre`),
    me(
      `Bonjour, c'est noté pour lundi. J'apporte les échantillons de pavés, les clairs et les moins clairs.`,
    ),
  ),
  talk(
    'private',
    'friendEs',
    '¿Vienes en [mayo|junio|septiembre]?',
    them(`¡Hola, Nora!

Mi hermana ya tiene lista la habitación de invitados y mi madre pregunta cada domingo cuándo llegas. El limonero está enorme, no lo vas a reconocer.

Hay un tren nocturno los jueves. Si vienes ese fin de semana, coincides con la fiesta del barrio: música, sardinas y muy pocas horas de sueño.

Un abrazo,
Tomás`),
    me(`¡Hola, Tomás!

Ya tengo el billete. Llego el viernes a las 8:40, con sueño y con hambre. Dile a tu madre que esta vez sí me como dos platos.

¿Llevo algo de aquí? ¿Queso, chocolate, lluvia?`),
    them(`Lluvia, por favor, que no cae una gota desde marzo. Y chocolate.

Te espero en la estación, soy el que lleva el perro.`),
  ),
  talk(
    'private',
    'friendEs',
    'La canción que buscabas',
    them(
      `¡La encontré! Es la que cantaba mi abuelo en la cocina, por eso no aparecía en ningún disco. Mi tía se acordaba de las tres estrofas y te las he copiado en el archivo.

El domingo la cantamos por teléfono, ¿vale? Tú haces la segunda voz.`,
      'La canción del abuelo.txt',
    ),
    me(
      `¡Qué maravilla! Llevo todo el día con ella en la cabeza. El domingo a las seis, y perdona de antemano por la segunda voz.`,
    ),
  ),
];
