/** Domains of large mail providers and of consumer internet providers. */
const DOMAINS = `
  gmail.com googlemail.com google.com yahoo.com ymail.com rocketmail.com hotmail.com outlook.com
  live.com msn.com aol.com aim.com icloud.com me.com mac.com gmx.com gmx.net gmx.de gmx.at
  gmx.ch mail.com protonmail.com proton.me pm.me fastmail.com fastmail.fm zoho.com hushmail.com
  inbox.com comcast.net verizon.net att.net sbcglobal.net bellsouth.net cox.net charter.net
  earthlink.net optonline.net juno.com shaw.ca rogers.com sympatico.ca bell.net telus.net
  videotron.ca yahoo.com.br hotmail.com.br uol.com.br bol.com.br terra.com.br ig.com.br
  globo.com yahoo.com.ar hotmail.com.ar yahoo.com.mx prodigy.net.mx yahoo.co.uk hotmail.co.uk
  live.co.uk btinternet.com virginmedia.com sky.com talktalk.net ntlworld.com yahoo.fr
  hotmail.fr live.fr orange.fr wanadoo.fr free.fr laposte.net sfr.fr web.de t-online.de
  freenet.de yahoo.de hotmail.de arcor.de libero.it virgilio.it tiscali.it hotmail.it yahoo.it
  yahoo.es hotmail.es telefonica.net ziggo.nl telenet.be skynet.be seznam.cz wp.pl yandex.ru
  mail.ru rambler.ru qq.com 163.com 126.com sina.com naver.com hanmail.net yahoo.co.jp
  docomo.ne.jp
`;

export const commonDomains: Readonly<Record<string, true>> = Object.fromEntries(
  DOMAINS.trim()
    .split(/\s+/)
    .map(domain => [domain, true]),
);
