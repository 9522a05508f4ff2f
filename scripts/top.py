from collections import Counter

from books import read_sales

n = Counter()
for row in read_sales():
    n[row["item"]] += row["qty"]
for item, count in n.most_common(3):
    print(item, count)
