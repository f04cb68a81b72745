/** Web functions: name, arguments and description. */
export const WEB = `
ENCODEURL|text|Text as it is written in a web address.
FILTERXML|xml, xpath|Picks values out of XML text with an XPath.
`
