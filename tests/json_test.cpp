#include "stage/json.h"

#include <gtest/gtest.h>

#include <cmath>

using stage::Json;

TEST(Json, KeepsWhatItIsGiven) {
  Json record = Json::object({{"money", 200},
                              {"party", Json::array({4, nullptr, -1.5})},
                              {"name", "Zéviz \"懒\"\n"},
                              {"big", 4102444800000},
                              {"nested", Json::object({{"yes", true}})}});
  const std::string text = record.write();
  EXPECT_EQ(text,
            R"({"money":200,"party":[4,null,-1.5],"name":"Zéviz \"懒\"\n","big":4102444800000,"nested":{"yes":true}})");
  EXPECT_EQ(Json::parse(text), record);

  record.set("money", 250);
  record.remove("name");
  record.set("last", std::vector<int>{1, 2});
  EXPECT_EQ(record.names(), (std::vector<std::string>{"money", "party", "big", "nested", "last"}));
  EXPECT_EQ(record["money"].whole(), 250);
  EXPECT_EQ(record["last"].at(1).number(), 2);
}

TEST(Json, ReadsWhatIsMissingAsTheDefault) {
  const Json record = *Json::parse(R"({"a":[1,"2"],"huge":1e99,"a":[3]})");
  EXPECT_EQ(record["a"].at(0).whole(), 3);  // of two values under one name the last counts
  EXPECT_EQ(record["a"].at(7)["deeper"].text("none"), "none");
  EXPECT_EQ(record["a"].at(0).text("none"), "none");
  EXPECT_EQ(record["huge"].whole(), 2147483647);
  EXPECT_FALSE(record.has("b"));
  EXPECT_TRUE(record["a"]["b"].isNull());  // a list has no names
}

TEST(Json, SurvivesBrokenText) {
  for (const std::string text :
       {"", "{", "[1,]", "{\"a\":1", "nul", "\"open", "1 2", "{1:2}", "\"\xff\"", "[\"\\ud800\"]"})
    EXPECT_FALSE(Json::parse(text)) << text;
  EXPECT_FALSE(Json::parse(std::string(1'000'000, '[')));
  EXPECT_TRUE(Json::parse(std::string(90, '[') + std::string(90, ']')));
  std::string keys = "{\"0\":0";  // a small file that would take minutes
  for (int i = 1; i < 200'000; i++) keys += ",\"" + std::to_string(i) + "\":0";
  EXPECT_FALSE(Json::parse(keys + "}"));
  EXPECT_EQ(Json::array({INFINITY, "\xff"}).write(), "[null,\"\xef\xbf\xbd\"]");
}
