const page = (id: number, words: string) => `${id} 0 obj
<< /Length ${words.length + 30} >>
stream
BT /F 20 Tf 40 200 Td (${words}) Tj ET
endstream
endobj
`

/** A one-page PDF whose words can be searched for in its bytes. With `later` words, it holds a second version of its page. */
export const pdfOf = (words: string, later?: string) => `%PDF-1.4
1 0 obj
<< /Type /Catalog /Pages 2 0 R >>
endobj
2 0 obj
<< /Type /Pages /Kids [3 0 R] /Count 1 >>
endobj
3 0 obj
<< /Type /Page /Parent 2 0 R /MediaBox [0 0 400 300] /Contents 4 0 R
   /Resources << /Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> >> >> >>
endobj
${page(4, words)}${later ? page(4, later) : ''}trailer
<< /Root 1 0 R /Size 5 >>
%%EOF
`
