/** An answer with all that answers are made of. */
export const REPORT = `I went through the checkout logs of the last **seven days** and found why some orders fail. The short version: a retry sends the *same* payment twice, and the second one is refused with \`409 Conflict\`.

# What happens

When the payment provider takes longer than eight seconds, the storefront gives up and tries again. The first attempt is still under way, so both arrive, and the customer sees an error although the money has been taken. This concerns about 3 % of all orders, nearly all of them [between 18:00 and 21:00](https://example.com/logs).

## Where it shows

1. **Checkout page**: the button becomes active again after the time-out, and impatient people press it.
2. **Mobile app**: it repeats the request by itself, up to three times, with no pause between them.
   - On Android since version 4.2
   - On iOS since version 4.3, and only on a weak connection
3. **Support tools**: refunds that were made by hand can run into the same problem.

| Source | Orders | Failed | Share |
| :-- | --: | --: | --: |
| Web | 12,480 | 212 | 1.7 % |
| Android | 4,102 | 301 | 7.3 % |
| iOS | 6,377 | 148 | 2.3 % |
| Support | 96 | 4 | 4.2 % |

## What I would change

Give every order a key of its own and send it along. The provider then knows a repeated request and answers it with the first result:

\`\`\`ts
// One key for the life of the order, however often it is sent.
export async function pay(order: Order): Promise<Receipt> {
  const response = await fetch('/payments', {
    method: 'POST',
    headers: { 'Idempotency-Key': order.id },
    body: JSON.stringify({ amount: order.total, currency: 'EUR' }),
  })
  if (!response.ok) throw new PaymentError(response.status)
  return response.json()
}
\`\`\`

> The provider keeps a key for 24 hours. After that, a repeated request counts as a new payment.

### Before it goes live

- [x] Reproduce the failure in a test
- [x] Send the key from the storefront
- [ ] Send it from both apps, which needs a release
- [ ] Watch the refusals for a week

\`\`\`mermaid
sequenceDiagram
  Customer->>Storefront: Pay
  Storefront->>Provider: Payment (key)
  Storefront-->>Provider: Repeated (same key)
  Provider->>Storefront: One receipt
\`\`\`

---

::::app-card{color="warning"}
**SHOP-418** Payments are taken twice

:::app-fields
**Priority**
High

**Owner**
Jonas Weber
:::

::app-meta[Tracker]{ts="1766000000"}
::::

Shall I open a pull request with the storefront part?
`
